// Compares what was drawn with a picture that somebody looked at.
#pragma once

#include <string_view>

#include "platform/graphics.h"

// Reads tests/NAME.png. The pictures are equal when at most 1 % of their pixels differ by more
// than 16 of 255 in a channel. A picture that fails is written below the build folder, where the message
// says.
void ExpectPicture(const platform::ImageRef& actual, std::string_view name);

// The share of the pixels that differ by more than 16 of 255 in a channel; 1 for different sizes.
double CompareColors(const platform::ImageRef& a, const platform::ImageRef& b);
// The colour of a pixel as 0xAARRGGBB, for an image in the processor's memory.
uint32_t GetPixel(const platform::ImageRef& image, int x, int y);
// The mean green, 0 to 255, of the small window that a session draws in.
float GetScreenBrightness();
