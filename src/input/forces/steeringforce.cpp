#include "input/forces/steeringforce.h"

#include <algorithm>
#include <cmath>

#include "game/game.h"
#include "input/controller.h"
#include "input/controlshaping.h"

namespace {

// Reduces the force at low speed. A standing tyre resists so strongly that the steering wheel would swing to
// and fro.
float GetLowSpeedFactor(float speed) {
    constexpr float fullFrom = 4;  // m/s
    const float share = speed / fullFrom, atRest = controller->steeringTorqueZeroSpeedMult;
    return share < 1 ? (3 - 2 * share) * share * share * (1 - atRest) + atRest : 1;
}

}  // namespace

// The weighted mean of the latest torques: the newest counts most, the oldest least.
float SteeringForce::Filter(float torque, size_t oldSamples) {
    newest = (newest + 1) % torques.size();
    torques[newest] = torque;
    float sum = 0, weights = 0;
    for (size_t age = 0; age <= oldSamples; ++age) {
        const auto weight = float(oldSamples + 1 - age);
        sum += weight * torques[(newest + torques.size() - age) % torques.size()];
        weights += weight;
    }
    return sum / weights;
}

float SteeringForce::Step(float columnTorque, float speed) {
    const ControllerSettings& settings = *controller;
    float torque = columnTorque * settings.steeringTorquePerVehicleMult * GetLowSpeedFactor(speed);
    if (!std::isfinite(torque)) torque = 0;
    if (settings.steeringTorqueFilter > 0) torque = Filter(torque, size_t(settings.steeringTorqueFilter));
    const float size =
        ApplySensitivity(std::min(std::fabs(torque), 1.0f), settings.steeringTorqueSensitivity);

    // A part of the force's range, `blend`, is kept for changes of the torque. So changes can be felt even
    // when the torque itself is beyond the range.
    const float blend = settings.steeringTorqueExtrapBlend;
    const float change = (torque - previousTorque) * settings.steeringTorqueExtrapTime * Game::stepsPerSecond;
    previousTorque = torque;
    const float direct = std::copysign(std::min(size, 1 - blend / 2), torque);
    return std::clamp(size * std::clamp(change, -blend, blend) + direct, -1.0f, 1.0f);
}
