// Reads the UI script and the core script into a screen manager, and writes its tree back into them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "ui/basegizmo.h"

// What the writer must know of the scripts that were read, besides the tree.
struct ScriptRecord {
    bool hasCoreScript = false;
    MenuSize coreSize;  // 0 where the core script gives no resolution
    std::vector<std::string> disabledGizmos;
};

// The page to show first in menus that lack their start page. Without it there would be no way out of an
// empty screen, or of the pages of a session that is over.
[[nodiscard]] const Options_Page* FindSpareStartPage(const Options_Screens& screens);

class Options_OSC_Reader {
  public:
    explicit Options_OSC_Reader(Options_Screens& screens) : owner(screens) {}

    // Reads the scripts into an empty tree, and shows the start page. Problems go to "osc.err". When the UI
    // script cannot be opened, the fallback is read instead. False, after a message, when that fails too and
    // the core script has no start page.
    [[nodiscard]] bool ReadOSC(std::string_view fallbackScript = {});
    // Makes a widget of one of the application's types, else of a generic type, with its screen manager and
    // its type name set.
    GizmoPointer CreateGizmo(std::string_view typeName) const;

    // The old scripts stay until the new ones are written completely, and are kept as ".bak".
    [[nodiscard]] bool WriteOSC();
    bool CanWriteCoreScript() const;  // a core script for another resolution is left as it is
    // Writes all texts of the menus to a file for translators.
    [[nodiscard]] bool ExtractDictionary(std::string_view script, std::string_view dictionary) const;

    const std::string& GetLastScriptPath() const { return scriptPath; }
    std::string GetCoreScriptPath() const;

  private:
    Options_Screens& owner;
    std::string scriptPath;
    ScriptRecord record;
    std::string pageNameHeader;  // built up over all calls of `WriteOSC`
};
