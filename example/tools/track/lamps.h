// The floodlights around a track, for the night.
#pragma once

#include <string>

#include "track/line.h"

// Their meshes, and "NIGHTLIGHTS.INC" for the scene file.
void BuildFloodlights(const std::string& folder, const TrackLine& track);
