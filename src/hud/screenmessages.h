// Lines of text that the editors put on the screen for a while.
#pragma once

#include <cstdint>
#include <string_view>

// At a pixel, for so many seconds of real time; scale 0 keeps the font's own.
void AddScreenMessage(std::string_view text, int x, int y, int32_t tag, uint32_t color, float lifetime,
                      float scale = 0);
