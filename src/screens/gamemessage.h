// The game's message line in the menus.
#pragma once

#include <string_view>

void ShowGameMessage(std::string_view text, bool immediate);
