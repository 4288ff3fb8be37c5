// What every track has beside its ground and scenery: pit building, lights, cones, and the hidden lines that
// count laps and pit stops.
#pragma once

#include <string>

#include "kit/meshbuilder.h"
#include "kit/picture.h"
#include "track/line.h"

// A frame that stands upright on the ground: x to the right, z along the track.
Frame StandingAt(const TrackLine& track, float distance, float toTheRight);

// A frame from one end of a stall to the other, however the ground rises, so that neighbours meet.
Frame AtStall(const TrackLine& track, int stall, float toTheRight);

// A row of lamps that looks at the oncoming cars. The glow is the bright middle of those that are lit.
struct SignalLight {
    std::string name, glowName;
    std::vector<std::vector<Paint>> states;  // the colour of each lamp
    Frame frame;                             // its middle
    float postHeight = 0;                    // m; 0: it hangs
};

void BuildLight(const std::string& folder, const SignalLight& light);

void BuildFittings(const std::string& folder, const TrackLine& track);
