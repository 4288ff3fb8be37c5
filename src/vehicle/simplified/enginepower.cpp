// What the simplified model's engine gives at a speed, throttle and boost, and less once it is weakened.
#include "vehicle/simplified/simplifieddrive.h"

namespace {

constexpr float speedPerSample = 8;       // rad/s
constexpr float referenceRam = 62.5428f;  // m/s

}  // namespace

float SimplifiedEngine::GetReferenceEngineTorque(float speed, float opening) const {
    if (!engineTable) return engineCurve.Torque(speed, opening, referenceRam);
    const auto torque = float(engineTable->Lookup(speed, opening));
    return (torque > 0 ? torque * tableScale : torque) - clutchFriction;
}

float SimplifiedEngine::GetEngineTorque(float speed, float opening, float ramSpeed, float mixture) const {
    if (!engineTable) return engineCurve.Torque(speed, opening, ramSpeed);
    const auto torque = float(engineTable->Evaluate(speed, true, opening, ramSpeed, mixture));
    return (torque > 0 ? torque * tableScale : torque) - clutchFriction;
}

float SimplifiedEngine::RunEngine(float opening, float ramSpeed, float mixture) {
    if (!engineTable) return engineCurve.Torque(engineSpeed, opening * mixture, ramSpeed, engineTorque);
    EngineTorqueTable::Values values;
    const auto torque = float(engineTable->Evaluate(engineSpeed, true, opening, ramSpeed, mixture, &values));
    engineTorque = {float(values.closed) - clutchFriction, float(values.excess) * tableScale};
    mixtureLevel = float(values.fuel);
    return (torque > 0 ? torque * tableScale : torque) - clutchFriction;
}

float SimplifiedEngine::GetTopTableSpeed() const {
    return engineCurve.samples.empty() ? 0 : float(engineCurve.samples.size() - 1) * speedPerSample;
}

void SimplifiedEngine::SetBoostLevel(int32_t level) {
    boostLevel = level;
    engineCurve.torqueScale = 1 + boostTorque * float(level);
    engineCurve.powerOffset = boostPower * float(level) * speedPerSample;
}

void SimplifiedEngine::ScaleEnginePower(float factor) {
    for (EngineTorqueCurve::Sample& sample : engineCurve.samples)
        sample.excess = (sample.closed + sample.excess) * factor - sample.closed;
    tableScale *= factor;
}

void SimplifiedEngine::WeakenEngine(float left) {
    for (EngineTorqueCurve::Sample& sample : engineCurve.samples) sample.excess *= left;
    tableScale *= left;
}

float SimplifiedEngine::GetNeutralThrottle() const {
    return engineTorque.excess == 0 ? 0 : std::clamp(-engineTorque.closed / engineTorque.excess, 0.f, 1.f);
}

float SimplifiedGearbox::GetDrivenSpeedRatio() const {
    return topWheelSpeed == 0 ? 0 : std::min(std::fabs(drivenWheelSpeed / topWheelSpeed), 1.f);
}
