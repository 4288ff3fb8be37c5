// The pictures that the tracks share.
#pragma once

#include <string>

inline constexpr float skyLowest = -0.12f;  // how far the sky reaches below the horizon, radians

void PaintTrackPictures(const std::string& folder);
