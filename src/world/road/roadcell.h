// What lies on one point of the race surface.
#pragma once

#include <array>
#include <cstdint>

struct RoadChannel {
    // The groove is the rubber of the driving line, marbles are loose rubber beside it.
    enum : int { groove, marbles, water, spare, count };
};

using RoadCell = std::array<uint8_t, RoadChannel::count>;  // 0 none, 255 the most
inline constexpr RoadCell cleanRoadCell = {0, 0, 0, 99};
