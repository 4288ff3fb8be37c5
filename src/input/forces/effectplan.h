// Plans which effects each game controller gets, from the assignments and the force-feedback settings.
#pragma once

#include <array>
#include <optional>

#include "platform/devices.h"

// The motor that acts on a driving control.
struct ForceTarget {
    int joystick = 0;  // from 0
    int axis = 0;
    int32_t direction = 1;  // -1 for the lower half of an axis
};

struct ForceTargets {
    enum Kind { steering, throttle, brake, clutch, gearbox, count };
    std::array<std::optional<ForceTarget>, count> of;

    [[nodiscard]] static ForceTargets Find();
    bool HasJoltPlane() const;  // true when steering and brake are two axes of one device
};

enum EffectSlot {
    firstTargetSlot,  // a force for each target
    steeringSlot = firstTargetSlot,
    resistanceSlot = firstTargetSlot + int(ForceTargets::count),
    firstSpringSlot,  // one for each game controller
    joltSlot = firstSpringSlot + 4,
    rumbleSlot,
    effectSlotCount
};

struct PlannedEffect {
    int joystick = 0;
    platform::EffectDescription description;
};
[[nodiscard]] std::optional<PlannedEffect> PlanEffect(EffectSlot slot, const ForceTargets& targets);

[[nodiscard]] bool IsGamepadMode();
[[nodiscard]] int32_t ToEffectLevel(float level);  // the nearest level that devices have
