// What every track has beside its ground and scenery: pit building, lights, cones, and the hidden lines that
// count laps and pit stops.
#pragma once

#include <string>

#include "meshbuilder.h"
#include "trackline.h"

// Upright on the ground: x to the right, z along the track.
Frame StandingAt(const TrackLine& track, float distance, float toTheRight);

void BuildFittings(const std::string& folder, const TrackLine& track);
