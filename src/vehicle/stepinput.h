// The inputs of one step on their way through the driver aids.
#pragma once

#include <array>
#include <cstdint>

#include "game/mpfile.h"
#include "input/vehiclecontrols.h"

struct StepInput {
    VehicleControls controls;
    std::array<uint8_t, aidCount> aids{};  // the levels of this step
    int flags = 0;                         // 1 automatic lift, 2 automatic blip
    int shift = 0;                         // 1 up, -1 down, 2 neutral
    bool inPits = false;                   // the automatic pit approach drives
    bool pedalsSwapped = false;            // reverse, with the brake pedal driving
};
