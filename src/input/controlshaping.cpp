#include "input/controlshaping.h"

#include <algorithm>
#include <cmath>

#include "input/controller.h"
#include "input/hwinput.h"

namespace {

constexpr float pressed = 0.5f;

bool HasGearLever() {
    for (int control = CC_Gear_R; control <= CC_Gear_9; ++control)
        if (IsControlAssigned(control)) return true;
    return false;
}

// Collects the controls of the car. `position` gives a control's value, `isHeld` tells whether its button is
// held, and `shifts` whether it asks for a shift.
VehicleControls Gather(auto position, auto isHeld, auto shifts) {
    VehicleControls controls;
    controls.steering = position(CC_SteerRight) - position(CC_SteerLeft);
    controls.throttle = position(CC_Throttle);
    controls.brake = position(CC_Brake);
    controls.frontHandbrake = position(CC_Handfrontbrake);
    controls.rearHandbrake = position(CC_Handbrake);
    controls.clutch = position(CC_ClutchIn);
    controls.powerDemand = position(CC_PowerDemand);

    controls.shiftUp = shifts(CC_ShiftUp);
    controls.shiftDown = shifts(CC_ShiftDown);
    controls.neutral = shifts(CC_Neutral);
    controls.tractionControlOff = isHeld(CC_TCOverride);
    controls.launchControl = isHeld(CC_LaunchControl);
    controls.frontFlap = isHeld(CC_FrontFlap);
    controls.rearFlap = isHeld(CC_RearFlap);
    controls.temporaryBoost = isHeld(CC_TemporaryBoost);

    // When no button of a gear lever is held, it stands in neutral. When several are held, the highest gear
    // counts.
    if (controller->gearSelectButtonHold && HasGearLever()) controls.gear = 0;
    if (isHeld(CC_Gear_R)) controls.gear = -1;
    for (int control = CC_Gear_1; control <= CC_Gear_9; ++control)
        if (isHeld(Control(control))) controls.gear = control - CC_Gear_R;
    return controls;
}

// Whether noise is filtered out of the control. The settings pick the controls for which that is done.
bool IsFiltered(Control control) {
    constexpr std::pair<Control, int32_t> filterBits[] = {
        {CC_Throttle, 1},   {CC_Brake, 2},       {CC_Handfrontbrake, 4}, {CC_Handbrake, 8},
        {CC_SteerLeft, 16}, {CC_SteerRight, 16}, {CC_ClutchIn, 32},      {CC_PowerDemand, 64}};
    const auto picked = [control](const auto& row) {
        return row.first == control && controller->analogControlFilter & row.second;
    };
    return std::ranges::any_of(filterBits, picked) && hwInput->GetControl(control).IsAnalog();
}

// Moves an output of the car towards its control, by the time of one call.
struct Ramp {
    bool analog;
    float rate;  // the control's speed in the settings
    float step;  // s

    float Stride() const { return rate * step * 10; }
    float ReleaseStride() const { return Stride() * controller->keyboardReleaseRate; }

    float FollowAxis(float state, float raw) const {
        if (!controller->useKeyboardRatesForAnalog) return raw;
        return state + (raw - state) * std::min(1.0f, rate * step * 80);
    }
    float Pedal(float state, float raw, float releaseFactor = 1) const {
        if (analog) return FollowAxis(state, raw);
        return std::clamp(state + (raw > pressed ? Stride() : -releaseFactor * ReleaseStride()), 0.0f, 1.0f);
    }
    float Clutch(float state, float raw) const { return !analog && raw > pressed ? 1 : Pedal(state, raw); }
    float Steering(float state, float raw) const {
        if (analog) return FollowAxis(state, raw);
        if (std::fabs(raw) <= pressed) return state - std::clamp(state, -ReleaseStride(), ReleaseStride());
        constexpr float reversing = 4;
        const float side = raw < 0 ? -1 : 1;
        return std::clamp(state + side * Stride() * (state * side < 0 ? reversing : 1), -1.0f, 1.0f);
    }
};

}  // namespace

void ControlSampleRing::Push(double time, const ControlEntries& controls) {
    newest = (newest + 1) % size;
    records[newest].time = time;
    for (size_t i = 0; i < sampledControls; ++i) records[newest].values[i] = controls[i].value;
}

// For a filtered control, the mean of the latest samples without the lowest and the highest of them.
float ControlSampleRing::GetPosition(size_t record, Control control) const {
    if (!IsFiltered(control)) return records[record].values[control];
    const auto count = size_t(controller->filterSamples);
    float sum = 0, lowest = 1, highest = 0;
    for (size_t age = 0; age < count; ++age) {
        const float value = records[(record + size - age) % size].values[control];
        sum += value, lowest = std::min(lowest, value), highest = std::max(highest, value);
    }
    return (sum - lowest - highest) / float(count - 2);
}

VehicleControls ControlSampleRing::Read(double time) const {
    const auto distance = [time](const Record& record) { return std::fabs(time - record.time); };
    const auto nearest = size_t(std::ranges::min_element(records, {}, distance) - records.begin());
    const size_t before = (nearest + size - 1) % size, after = (nearest + 1) % size;
    const bool earlierPair = distance(records[after]) > distance(records[before]);
    const size_t a = earlierPair ? before : nearest, b = earlierPair ? nearest : after;
    const double span = std::max(records[b].time - records[a].time, 1e-15);
    const auto share = float(std::clamp((time - records[a].time) / span, -0.5, 1.5));

    const auto position = [&](Control control) {
        const float from = GetPosition(a, control);
        return std::clamp(from + (GetPosition(b, control) - from) * share, 0.0f, 1.0f);
    };
    const auto isHeld = [&](Control control) { return records[nearest].values[control] > pressed; };
    return Gather(position, isHeld, isHeld);
}

VehicleControls ReadFrameControls(const ControlEntries& controls) {
    return Gather([&](Control control) { return controls[control].frameValue; },
                  [&](Control control) { return controls[control].frameValue >= pressed; },
                  [&](Control control) { return controls[control].HasFrameEdge(); });
}

VehicleControls ControlShapingState::Shape(const VehicleControls& raw, const ControlEntries& controls,
                                           float step) {
    const ControllerSettings& settings = *controller;
    const auto ramp = [&](Control control, float rate) {
        return Ramp{controls[control].IsAnalog(), rate, step};
    };
    const float throttleRelease = raw.brake > pressed ? 1.5f : 1;
    throttle = ramp(CC_Throttle, settings.keyboardThrottle).Pedal(throttle, raw.throttle, throttleRelease);
    brake = ramp(CC_Brake, settings.keyboardBrake).Pedal(brake, raw.brake);
    frontHandbrake =
        ramp(CC_Handfrontbrake, settings.keyboardBrake).Pedal(frontHandbrake, raw.frontHandbrake);
    rearHandbrake = ramp(CC_Handbrake, settings.keyboardBrake).Pedal(rearHandbrake, raw.rearHandbrake);
    clutch = ramp(CC_ClutchIn, settings.keyboardClutch).Clutch(clutch, raw.clutch);
    powerDemand = ramp(CC_PowerDemand, settings.keyboardPowerDemand).Pedal(powerDemand, raw.powerDemand);
    const bool steeringAxis = controls[CC_SteerLeft].IsAnalog() && controls[CC_SteerRight].IsAnalog();
    steering = Ramp{steeringAxis, settings.keyboardSteering, step}.Steering(steering, raw.steering);

    VehicleControls shaped = raw;
    shaped.throttle = ApplySensitivity(throttle, settings.throttleSensitivity);
    shaped.brake = ApplySensitivity(brake, settings.brakeSensitivity);
    shaped.frontHandbrake = ApplySensitivity(frontHandbrake, settings.brakeSensitivity);
    shaped.rearHandbrake = ApplySensitivity(rearHandbrake, settings.brakeSensitivity);
    shaped.clutch = ApplySensitivity(clutch, settings.clutchSensitivity);
    shaped.powerDemand = ApplySensitivity(powerDemand, settings.powerDemandSensitivity);
    shaped.steering =
        std::copysign(ApplySensitivity(std::fabs(steering), settings.steeringSensitivity), steering);
    return shaped;
}
