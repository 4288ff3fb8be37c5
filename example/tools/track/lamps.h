// The floodlights around a track, for the night.
#pragma once

#include <string>
#include <vector>

#include "track/line.h"

std::vector<float> FindMasts(const TrackLine& track);  // m after the start line

// Writes the floodlights' meshes, and "NIGHTLIGHTS.INC" for the scene file.
void BuildFloodlights(const std::string& folder, const TrackLine& track);
