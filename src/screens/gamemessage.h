// The game's message line in the menus: a text slides in, stays for some seconds and goes.
#pragma once

#include <string_view>

// Main thread. An immediate message is drawn at once, for callers that keep the menus from running for a
// while.
void ShowGameMessage(std::string_view text, bool immediate);
void PostGameNoticeEvent(std::string_view text, bool immediate);  // may be called by any thread
[[nodiscard]] std::string_view GetGameMessage();                  // "" once the message has gone
