// The commands of the program that a script's widgets may run, by their exact names.
#pragma once

#include <string_view>
#include <vector>

class Options_BaseGizmo;

// Runs a command for a widget, or for the program itself. -1 for an unknown name; else 0, or the answer of
// the button that the command clicks.
int RunCode(std::string_view name, Options_BaseGizmo* gizmo = nullptr);
[[nodiscard]] std::vector<std::string_view> GetRunCodeNames();

bool ShowMainPage();  // the main page that the script names for the current game mode
