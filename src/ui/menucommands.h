// The commands of the program that a script's widgets may run, by their exact names.
#pragma once

#include <string_view>
#include <vector>

class Options_BaseGizmo;

// For a widget, or for the program itself. -1 for an unknown name; else 0, or what the button that the
// command clicks has answered.
int RunCode(std::string_view name, Options_BaseGizmo* gizmo = nullptr);
[[nodiscard]] std::vector<std::string_view> GetRunCodeNames();

bool ShowMainPage();  // the script's, for the game mode
