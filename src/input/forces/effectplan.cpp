#include "input/forces/effectplan.h"

#include <algorithm>
#include <cmath>

#include "input/controller.h"
#include "input/hwinput.h"

namespace {

using Description = platform::EffectDescription;
using Settings = ControllerSettings;

constexpr float fullLevel = Description::fullLevel;

struct TargetSettings {
    Control control;
    PFFloat Settings::*strength, Settings::*springCoefficient, Settings::*springSaturation;
    PFLong Settings::*onSteerAxis;
};
constexpr TargetSettings targetSettings[ForceTargets::count] = {
    {CC_SteerLeft, &Settings::steeringEffectsStrength, &Settings::steeringSpringCoefficient,
     &Settings::steeringSpringSaturation, nullptr},
    {CC_Throttle, &Settings::throttleEffectsStrength, &Settings::throttleSpringCoefficient,
     &Settings::throttleSpringSaturation, &Settings::throttleEffectsOnSteerAxis},
    {CC_Brake, &Settings::brakeEffectsStrength, &Settings::brakeSpringCoefficient,
     &Settings::brakeSpringSaturation, &Settings::brakeEffectsOnSteerAxis},
    {CC_ClutchIn, &Settings::clutchEffectsStrength, &Settings::clutchSpringCoefficient,
     &Settings::clutchSpringSaturation, &Settings::clutchEffectsOnSteerAxis},
    {CC_Gear_1, &Settings::gearboxEffectsStrength, &Settings::gearboxSpringCoefficient,
     &Settings::gearboxSpringSaturation, &Settings::gearboxEffectsOnSteerAxis},
};

bool IsActuator(int joystick, int axis) {
    const auto& motors = hwInput->joysticks[size_t(joystick)].motors;
    return motors && motors->IsActuator(axis);
}

bool IsOnSteerAxis(int kind) { return controller->*targetSettings[kind].onSteerAxis == 1; }

std::optional<ForceTarget> FindTarget(int kind) {
    const ControlAssignment assignment = hwInput->GetControl(targetSettings[kind].control).assignment;
    if (!assignment.IsAxis()) return {};
    ForceTarget target{assignment.device - 1, assignment.element / 2, assignment.element % 2 ? -1 : 1};
    if (controller->ignoreControllers & 1 << target.joystick) return {};
    if (IsActuator(target.joystick, target.axis)) return target;
    if (kind != ForceTargets::steering || !IsGamepadMode()) return {};
    // A gamepad's only motor may be listed under the stick's other axis.
    if (target.axis <= yAxis) target.axis = yAxis - target.axis;
    return target;
}

PlannedEffect OnTarget(const ForceTarget& target, Description::Kind kind) {
    PlannedEffect effect{target.joystick, {}};
    effect.description.kind = kind;
    effect.description.AddAxis({target.axis, target.direction});
    return effect;
}

Description::Condition BothWays(float coefficient, float saturation) {
    const int32_t rate = ToEffectLevel(coefficient), most = ToEffectLevel(saturation);
    return {0, rate, rate, most, most};
}

std::optional<PlannedEffect> PlanResistance(const ForceTarget& steering) {
    const float coefficient = controller->steeringResistanceCoefficient;
    const float saturation = controller->steeringResistanceSaturation;
    if (coefficient == 0 || saturation == 0) return {};
    PlannedEffect effect = OnTarget(
        steering, controller->steeringResistanceType == 1 ? Description::friction : Description::damper);
    const float strength = std::fabs(controller->steeringEffectsStrength);
    effect.description.axes[0].condition = BothWays(strength * coefficient, strength * saturation);
    return effect;
}

Description::Condition PlanSpring(int joystick, int axis, const ForceTargets& targets) {
    Description::Condition spring = BothWays(fullLevel * controller->otherSpringCoefficient,
                                             fullLevel * controller->otherSpringSaturation);
    for (int kind = 0; kind < ForceTargets::count; ++kind) {
        const std::optional<ForceTarget>& target = targets.of[size_t(kind)];
        if (!target || target->joystick != joystick || target->axis != axis) continue;
        const TargetSettings& settings = targetSettings[kind];
        const float strength = controller->*settings.strength;
        const float sign = float((strength > 0) - (strength < 0));
        spring.offset =
            ToEffectLevel(sign * (2 * controller->AxisZoneOf(joystick, axis).current.centre - 1) * fullLevel);
        const int32_t coefficient =
            ToEffectLevel(std::fabs(strength) * controller->*settings.springCoefficient);
        const int32_t saturation =
            ToEffectLevel(std::fabs(strength) * controller->*settings.springSaturation);
        // A pedal gets its spring only on its own half of the axis.
        if (kind == ForceTargets::steering || target->direction > 0)
            spring.positiveCoefficient = coefficient, spring.positiveSaturation = saturation;
        if (kind == ForceTargets::steering || target->direction < 0)
            spring.negativeCoefficient = coefficient, spring.negativeSaturation = saturation;
    }
    return spring;
}

std::optional<PlannedEffect> PlanSprings(int joystick, const ForceTargets& targets) {
    PlannedEffect effect{joystick, {}};
    effect.description.kind = Description::spring;
    bool felt = false;
    for (int axis = 0; axis < axisCount; ++axis) {
        if (!IsActuator(joystick, axis)) continue;
        const Description::Condition spring = PlanSpring(joystick, axis, targets);
        effect.description.AddAxis({axis, 0, spring});
        felt |= (spring.positiveCoefficient && spring.positiveSaturation) ||
                (spring.negativeCoefficient && spring.negativeSaturation);
    }
    return felt ? std::optional(effect) : std::nullopt;
}

std::optional<PlannedEffect> PlanJolt(const ForceTargets& targets) {
    const auto &steering = targets.of[ForceTargets::steering], &brake = targets.of[ForceTargets::brake];
    if (controller->joltMagnitude == 0.0f || (!steering && !brake)) return {};
    const ForceTarget& first = steering ? *steering : *brake;
    PlannedEffect effect = OnTarget({first.joystick, first.axis, 1}, Description::constant);
    if (steering && IsGamepadMode())
        effect.description.AddAxis({first.axis == xAxis ? yAxis : xAxis, 1});
    else if (targets.HasJoltPlane())
        effect.description.AddAxis({brake->axis, 1});
    effect.description.duration = IsGamepadMode() ? 300'000 : 150'000;
    effect.description.fadeTime = 100'000;
    return effect;
}

}  // namespace

bool IsGamepadMode() { return controller->ffbType == ffbGamepad; }

int32_t ToEffectLevel(float level) {
    return std::isnan(level) ? 0 : int32_t(std::lrint(std::clamp(level, -fullLevel, fullLevel)));
}

ForceTargets ForceTargets::Find() {
    ForceTargets targets;
    for (int kind = 0; kind < count; ++kind) targets.of[size_t(kind)] = FindTarget(kind);
    if (!targets.of[steering]) return targets;

    for (int kind = throttle; kind < count; ++kind)
        if (IsOnSteerAxis(kind)) targets.of[size_t(kind)] = targets.of[steering];
    // On a gamepad, one motor serves the steering, and the pedals share the other.
    const int pad = targets.of[steering]->joystick;
    if (IsGamepadMode() && IsActuator(pad, yAxis))
        for (const int kind : {steering, throttle, brake}) {
            const bool apart = kind != steering && IsActuator(pad, xAxis) && !IsOnSteerAxis(kind);
            targets.of[size_t(kind)] = ForceTarget{pad, apart ? xAxis : yAxis, 1};
        }
    return targets;
}

bool ForceTargets::HasJoltPlane() const {
    return of[steering] && of[brake] && of[steering]->joystick == of[brake]->joystick &&
           !IsOnSteerAxis(brake);
}

std::optional<PlannedEffect> PlanEffect(EffectSlot slot, const ForceTargets& targets) {
    if (controller->ffbType == ffbOff) return {};
    if (slot == joltSlot) return PlanJolt(targets);
    if (slot >= firstSpringSlot && slot < joltSlot) return PlanSprings(slot - firstSpringSlot, targets);
    if (slot < resistanceSlot) {
        const std::optional<ForceTarget>& target = targets.of[size_t(slot - firstTargetSlot)];
        return target ? std::optional(OnTarget(*target, Description::constant)) : std::nullopt;
    }
    const std::optional<ForceTarget>& steering = targets.of[ForceTargets::steering];
    if (!steering) return {};
    if (slot == resistanceSlot) return PlanResistance(*steering);
    if (controller->rumbleStripMagnitude == 0.0f) return {};
    return OnTarget(*steering, Description::Kind(Description::sine + controller->rumbleStripWaveType));
}
