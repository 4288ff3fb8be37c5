// The picture that shows while a track loads: its name and its map.
#pragma once

#include <string>

class TrackLine;

void PaintLoadingPicture(const std::string& path, const std::string& title, const TrackLine& track);
