// The maps by which the menus show a track, and the picture that shows while it loads.
#pragma once

#include <string>

class TrackLine;

void PaintTrackCards(const std::string& stem,
                     const TrackLine& track);  // `stem` is the track's scene file without the extension
