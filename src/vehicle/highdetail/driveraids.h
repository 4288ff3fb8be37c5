// What the driver aids of the full model work with.
#pragma once

#include <array>
#include <cstdint>

#include "game/settings/mpfile.h"
#include "input/vehiclecontrols.h"

class VehicleDefinition;

enum AutomaticShifting { upshifts = 1, downshifts = 2 };  // bits of the level of `aidShiftMode`
enum ShiftRequest { lowerGear = -1, nextGear = 1, toNeutral = 2 };
enum LaunchState { launchOff, launchArmed, launchRunning };

// The inputs of one step on their way through the aids.
struct StepInput {
    VehicleControls controls;
    std::array<uint8_t, aidCount> aids{};  // the levels of this step
    int flags = 0;                         // 1 automatic lift, 2 automatic blip
    int shift = 0;                         // a `ShiftRequest`
    int pressedShift = 0;                  // what the buttons ask for, even if it is not allowed
    double steeringShare = 1;              // of the driver's steering that the car obeys
    bool inPits = false;                   // the car drives through the pit lane by itself
    bool wantsToLeave = false;             // in the pits: the driver's foot is on the throttle
    double stallDistance = 1000;           // m to the stall where it is to stop
    bool pedalsSwapped = false;            // in reverse, where the brake pedal drives
};

// How the car's file tunes the aids.
struct AidTuning {
    double autoUpshiftGrip = 0, autoDownshiftGrip = 0;
    std::array<double, 2> tractionControlGrip{}, absGrip{};
    std::array<double, 3> tractionControlLevels{};  // low, medium, high
    std::array<double, 2> absLevels{};
    bool absOnFourWheels = false;
    std::array<std::array<double, 4>, aidCount> penalties{};  // kg, by level

    void Setup(const VehicleDefinition& definition);
};

// The pedals while an aid works them.
struct AidPedals {
    double gas = 1, braking = 0;

    void KeepMargin(double margin);  // m/s that the car is below its safe speed; brakes when negative
};
