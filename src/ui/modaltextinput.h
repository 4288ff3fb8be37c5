// A line of text that must be typed before the menus can go on.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "ui/location.h"

class Options_Screens;

// Runs a loop of its own until Return is pressed, or Escape, which gives "". Gives the text unchanged when
// there is no such font.
[[nodiscard]] std::string ModalTextInput(Options_Screens& screens, std::string_view fontName,
                                         std::string_view prompt, std::string text, MenuPoint place,
                                         size_t maxLength, const std::function<void()>& drawBackground = {});
