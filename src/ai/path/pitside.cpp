// On which side of the road the pit lane lies.
#include "ai/path/aidatabase.h"

namespace {

// Follows the pit lane to the first waypoint that has the main path beside it or ahead.
bool JoinsFromLeft(const Waypoint& start) {
    constexpr int longestLane = 1000;
    const Waypoint* at = &start;
    for (int steps = 0; at && steps <= longestLane; ++steps, at = at->next)
        for (const Waypoint* join : {at->branch, at->next})
            if (join && join->branchId == Waypoint::mainPath)
                return Dot(at->position - join->position, join->perpendicular) < 0;
    return false;
}

}  // namespace

void AIDatabase::ComputePitSides() {
    for (Waypoint& waypoint : waypoints)
        waypoint.pitSideLeft = waypoint.branchId > Waypoint::mainPath && waypoint.branchId <= pitlanes &&
                               JoinsFromLeft(waypoint);
}
