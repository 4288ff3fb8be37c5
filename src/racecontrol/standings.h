// The order of the field by the session's scoring, and what the authority tells the others about it.
#pragma once

#include <array>
#include <cstdint>

struct Standings {
    static constexpr uint8_t nobody = 255;

    Standings() { order.fill(nobody); }

    std::array<uint8_t, 104> order;                                // slot of each place
    std::array<uint8_t, 3> sectorLeaders{nobody, nobody, nobody};  // best to line 1, to line 2, over the lap
    int32_t participants = 0;                                      // vehicles that take part in the session

    int32_t stepsToRefresh = 0;
    int32_t refreshCount = 0;
    float lastSpeedCompensation = 0;  // s
};
