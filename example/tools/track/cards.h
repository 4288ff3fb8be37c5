// The maps by which the menus show a track.
#pragma once

#include <string>

class TrackLine;

void PaintTrackCards(const std::string& stem,
                     const TrackLine& track);  // its scene file without the extension
