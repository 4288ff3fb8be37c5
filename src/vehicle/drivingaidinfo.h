// What plug-ins are told of the driver aids in use. The layout is part of the plug-in interface.
#pragma once

#include <cstdint>

struct DrivingAidInfo {
    uint8_t aids[13] = {};  // levels, in the order of `DrivingAid`
    uint8_t fuelMultiplier = 0, tireMultiplier = 0, failureRate = 0;
    uint8_t pushed = 0;
    uint8_t repeatShifts = 0, holdClutchOnStart = 0, autoReverse = 0, alternateNeutral = 0;
    uint8_t unused[3] = {};
    float manualShiftOverrideTime = 0, autoShiftOverrideTime = 0;  // s
    float speedSensitiveSteering = 0;                              // 0 to 1
    float steerRatioSpeed = 0;                                     // m/s
};
static_assert(sizeof(DrivingAidInfo) == 40);
