// Reads the UI script and the core script into a screen manager, and writes its tree back into them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "ui/basegizmo.h"

// What a reading leaves for the writer besides the tree.
struct ScriptRecord {
    bool hasCoreScript = false;
    MenuSize coreSize;  // 0 where it does not say
    std::vector<std::string> disabledGizmos;
};

// For menus that lack their start page: from an empty screen, or one of a session that is over, there would
// be no way out.
[[nodiscard]] const Options_Page* FindSpareStartPage(const Options_Screens& screens);

class Options_OSC_Reader {
  public:
    explicit Options_OSC_Reader(Options_Screens& screens) : owner(screens) {}

    // Into an empty tree, and shows the start page. Problems go to "osc.err". A UI script that cannot be
    // opened gives way to the fallback; false, after a message, when that fails too.
    [[nodiscard]] bool ReadOSC(std::string_view fallbackScript = {});
    // One of the application's types, else a generic one; it has its screen manager and its type name.
    GizmoPointer CreateGizmo(std::string_view typeName) const;

    // The old scripts stay until the new ones are whole, and are kept as ".bak".
    [[nodiscard]] bool WriteOSC();
    bool CanWriteCoreScript() const;  // one of another resolution stays as it is
    // The texts of the menus, for translators.
    [[nodiscard]] bool ExtractDictionary(std::string_view script, std::string_view dictionary) const;

    const std::string& GetLastScriptPath() const { return scriptPath; }
    std::string GetCoreScriptPath() const;

  private:
    Options_Screens& owner;
    std::string scriptPath;
    ScriptRecord record;
    std::string pageNameHeader;  // of all writings so far
};
