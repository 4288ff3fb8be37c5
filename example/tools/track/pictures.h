// The pictures that the tracks share.
#pragma once

#include <string>

void PaintTrackPictures(const std::string& folder);
