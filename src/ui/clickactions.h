// What a script lets a widget do when it is clicked.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

class Options_BaseGizmo;

enum class ActionKind : int32_t {
    none,
    doPage,
    doLayer,  // `doLayer` and `doSound` are kept in scripts, but do nothing
    doSound,
    dropPopups,
    exitGame,
    simulateClick,
    doLastPage,
    runCode,
};

struct OptionsAction {
    ActionKind kind = ActionKind::none;
    std::string name{};  // the name of the page, layer, sound, widget or command

    // Performs the action on behalf of the widget. Gives what a command answers, and 0 for all other kinds.
    int Execute(Options_BaseGizmo& gizmo) const;
    bool operator==(const OptionsAction&) const = default;
};

using ActionList = std::vector<OptionsAction>;
