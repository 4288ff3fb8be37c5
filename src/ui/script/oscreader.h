// Reads the UI script and the core script into a screen manager, and writes its tree back into them.
#pragma once

#include <string>
#include <string_view>

#include "ui/basegizmo.h"

// What the places of the core script are multiplied by.
struct ScriptScale {
    float x = 1, y = 1;
};

class Options_OSC_Reader {
  public:
    explicit Options_OSC_Reader(Options_Screens& screens) : owner(screens) {}

    // Into an empty tree, and shows the start page. Problems go to "osc.err". A UI script that cannot be
    // opened gives way to the fallback; false, after a message, when there is no page to show.
    [[nodiscard]] bool ReadOSC(std::string_view fallbackScript = {});
    // One of the application's types, else a generic one; it has its screen manager and its type name.
    GizmoPointer CreateGizmo(std::string_view typeName) const;

    // The old scripts stay until the new ones are whole, and are kept as ".bak".
    [[nodiscard]] bool WriteOSC();
    // The texts of the menus, for translators.
    [[nodiscard]] bool ExtractDictionary(std::string_view script, std::string_view dictionary) const;

    const std::string& GetLastScriptPath() const { return scriptPath; }
    std::string GetCoreScriptPath() const;

  private:
    Options_Screens& owner;
    std::string scriptPath;
    MenuSize coreSize;  // 0 without a core script that says
};
