// What a script lets a widget do when it is clicked.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

class Options_BaseGizmo;

enum class ActionKind : int32_t {
    none,
    doPage,
    doLayer,  // this one and the next are kept in scripts, but do nothing
    doSound,
    dropPopups,
    exitGame,
    simulateClick,
    doLastPage,
    runCode,
};

struct OptionsAction {
    ActionKind kind = ActionKind::none;
    std::string name{};  // of the page, layer, sound, widget or command

    // On behalf of the widget. A command's result, else 0.
    int Execute(Options_BaseGizmo& gizmo) const;
    bool operator==(const OptionsAction&) const = default;
};

using ActionList = std::vector<OptionsAction>;
