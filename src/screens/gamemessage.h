// The game's message line in the menus: a text slides in, stays for some seconds and goes.
#pragma once

#include <string_view>

// Main thread. An immediate one is there at once, for those who will not let the menus run for a while.
void ShowGameMessage(std::string_view text, bool immediate);
void PostGameNoticeEvent(std::string_view text, bool immediate);  // the same from any thread
[[nodiscard]] std::string_view GetGameMessage();                  // "" once it has gone
