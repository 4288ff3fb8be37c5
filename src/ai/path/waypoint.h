// One point of the paths that lie round a track and through its pits.
#pragma once

#include <vector>

#include "foundation/vector.h"

struct WaypointLine {
    float lateral = 0;  // m to the right of the waypoint
};

struct Waypoint {
    Vec3 position, perpendicular{1, 0, 0};  // the latter points to the right of the way
    float roadLeft = 0, roadRight = 0;      // m of road to both sides
    float speed = 0;                        // m/s, as fast as a good driver is here
    std::vector<WaypointLine> lines;        // the first one is the fastest
    Waypoint *prev = nullptr, *next = nullptr;
};
