// What the weather and the cars have left on the road, as the path knows it.
#include <algorithm>

#include "ai/driver/driving.h"
#include "ai/path/aidatabase.h"
#include "game/physicsthread.h"
#include "world/weather/weather.h"

namespace {

// The state of the road on these surface cells. Ground that has none is as wet as the weather.
RoadState ReadRoadState(const std::array<int32_t, 3>& cells) {
    constexpr double full = 3 * 255;
    RoadState road;
    for (const int32_t index : cells) {
        if (size_t(index) >= weather->roadCells.size()) return {0, 0, GetPhysicsWeather().GetWetness()};
        const auto& cell = weather->roadCells[size_t(index)];
        road.groove += cell[0] / full, road.marbles += cell[1] / full, road.water += cell[2] / full;
    }
    return road;
}

// The road's state at a waypoint, averaged with that of its neighbours.
RoadState AverageRoadState(std::span<const Waypoint> waypoints, int32_t middle) {
    const auto count = int32_t(waypoints.size());
    RoadState around;
    for (const auto& [offset, share] : {std::pair(-1, 0.25), {0, 0.5}, {1, 0.25}}) {
        const auto index = size_t((middle + offset + count) % count);
        const RoadState road = ReadRoadState(waypoints[index].surfaceColours);
        around.groove += share * road.groove, around.marbles += share * road.marbles;
        around.water += share * road.water;
    }
    return around;
}

}  // namespace

// Each call takes the next few waypoints: a whole round takes 250 calls.
void AIDatabase::UpdateRoadStates() {
    Expect(HoldsSteps());
    const int32_t count = WaypointCount();
    if (count == 0) return;
    for (int left = std::max(1, RoundFloatToInt(float(count) * 0.004f)); left > 0; --left) {
        surfaceCursor = (surfaceCursor + 1) % count;
        waypoints[size_t(surfaceCursor)].road = AverageRoadState(waypoints, surfaceCursor);
    }
}

void AIDatabase::UpdateAllRoadStates() {
    for (int32_t i = 0; i < WaypointCount(); ++i) waypoints[size_t(i)].road = AverageRoadState(waypoints, i);
}
