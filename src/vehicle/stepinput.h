// The inputs of one step on their way through the driver aids.
#pragma once

#include <array>
#include <cstdint>

#include "game/settings/mpfile.h"
#include "input/vehiclecontrols.h"

struct StepInput {
    VehicleControls controls;
    std::array<uint8_t, aidCount> aids{};  // the levels of this step
    int flags = 0;                         // 1 automatic lift, 2 automatic blip
    int shift = 0;                         // 1 up, -1 down, 2 neutral
    int pressedShift = 0;                  // the same as the buttons say, also when it is not allowed
    double steeringShare = 1;              // of the driver's steering that the car obeys
    bool inPits = false;                   // the car drives through the pit lane by itself
    bool wantsToLeave = false;             // the driver's foot is on the throttle there
    double stallDistance = 1000;           // m to the stall where it is to stop
    bool pedalsSwapped = false;            // reverse, with the brake pedal driving
};
