// What the AI drivers and race control ask about a vehicle's limits.
#include "ai/path/waypoint.h"
#include "vehicle/vehicle.h"

namespace {

// The tyres of a vehicle on a curved line.
struct Cornering {
    Cornering(const Vehicle& car, float speed, float verticalCurvature, float lateralCurvature,
              const Vec3& gravity, float gripFactor)
        : demand(car.mass * (speed * speed * lateralCurvature - gravity.x)),
          load(car.downforce * speed * speed - car.mass * (speed * speed * verticalCurvature + gravity.y)),
          grip(gripFactor * car.speedSensitivity / (car.speedSensitivity + speed)) {}

    // The share of the tyres' grip that is left for driving or braking.
    float GetReserve(const PerformanceTables& tables) const {
        const float capacity = tables.corneringGrip2.At(load) * grip;
        return capacity > std::fabs(demand) ? std::sqrt(capacity * capacity - demand * demand) / capacity : 0;
    }
    // N of lateral force to spare.
    float GetMargin(const PerformanceTables& tables) const {
        return (demand < 0 ? tables.corneringGrip1 : tables.corneringGrip2).At(load) * grip -
               std::fabs(demand);
    }

    float demand, load;  // N, to the right and on the ground
    float grip;          // factor of the tables
};

float GetResistance(const Vehicle& car, float speed, const Cornering& tyres) {
    float torque = (car.frontBrake.friction + car.rearBrake.friction) * 2;
    for (const VehicleWheelState& wheel : car.wheels) torque += wheel.rollingResistance * tyres.load / 4;
    const float scrub = 0.03f * std::fabs(tyres.demand);
    return (torque / car.performance.drivenWheelRadius + car.drag * speed * speed + scrub) * car.inverseMass;
}

}  // namespace

Vehicle::Drive Vehicle::EstimateAccelerationDetailed(float speed, float verticalCurvature,
                                                     float lateralCurvature, const Vec3& gravity,
                                                     float gripFactor) const {
    constexpr float wheelSlip = 1.015f;
    const float radius = performance.drivenWheelRadius, spin = std::max(speed, 0.f) * wheelSlip / radius;
    int32_t best = 1;
    while (best < forwardGears && spin * GetRatio(best) >= upshiftSpeed) ++best;
    const float ratio = GetRatio(best), revs = std::min(spin * ratio, revLimit);
    const float closed = GetReferenceEngineTorque(revs, 0);
    const float open = ratio * (revs < revLimit ? GetReferenceEngineTorque(revs, 1) : closed);

    const Cornering tyres(*this, speed, verticalCurvature, lateralCurvature, gravity, gripFactor);
    const float reserve = tyres.GetReserve(performance);
    const float byTyres = performance.tractionGrip.At(tyres.load) * reserve * tyres.grip * inverseMass;
    const float byEngine = open / (rotatingInertia * ratio * ratio + wheelInertia + radius * mass) *
                           (0.6f + 0.4f * std::sqrt(reserve));

    Drive drive;
    if (reserve > 0 && byTyres > byEngine) {
        drive.targetSpeed = revs;
        drive.fraction = byTyres != 0 ? byEngine / byTyres : 0;
    } else if (open > closed && (reserve == 0 || byTyres < byEngine)) {
        // `targetSpeed` is no speed but a measure of fuel use. The throttle counts as open while the tyres
        // have any grip for it: an AI driver lets them slip a little.
        drive.targetSpeed = byTyres > 0 ? revs : revs * -closed / (open - closed);
    }
    drive.resistance = GetResistance(*this, speed, tyres);
    const float forward = reserve > 0 ? std::min(byTyres, byEngine) : 0;
    drive.acceleration = (forward - drive.resistance + gravity.z) * performance.scale;
    return drive;
}

float Vehicle::EstimateAcceleration(float speed, float verticalCurvature, float lateralCurvature,
                                    const Vec3& gravity, float gripFactor) const {
    return EstimateAccelerationDetailed(speed, verticalCurvature, lateralCurvature, gravity, gripFactor)
        .acceleration;
}

float Vehicle::EstimateDeceleration(float speed, float verticalCurvature, float lateralCurvature,
                                    const Vec3& gravity, float gripFactor) const {
    const Cornering tyres(*this, speed, verticalCurvature, lateralCurvature, gravity, gripFactor);
    const float byTyres =
        tyres.grip * tyres.GetReserve(performance) * performance.brakingGrip.At(tyres.load) * inverseMass;
    const float byAir = performance.effectiveDrag * speed * speed * inverseMass;
    return (std::min(performance.GetBrakingDeceleration(speed), byTyres) + byAir - gravity.z) *
           performance.scale;
}

// Begins at the table's speed for a level road, and moves a bracket of speeds until the margin changes its
// sign within it.
float Vehicle::EstimateCornerSpeed(const Vec3& gravity, float verticalCurvature, float lateralCurvature,
                                   float gripFactor) const {
    constexpr float fastest = 128, halfBracket = 4, stride = 16;  // m/s
    const auto margin = [&](float speed) {
        return Cornering(*this, speed, verticalCurvature, lateralCurvature, gravity, gripFactor)
            .GetMargin(performance);
    };
    const float guess =
        std::min(performance.cornerSpeed.At(std::fabs(lateralCurvature)), fastest - halfBracket);
    float low = std::max(guess - halfBracket, 0.f), high = low + 2 * halfBracket;
    for (int tries = 0; tries < 32; ++tries) {
        const float atLow = margin(low), atHigh = margin(high);
        if (atLow * atHigh <= 0)
            return (low + (high - low) * (atLow == atHigh ? 0.5f : atLow / (atLow - atHigh))) *
                   performance.scale;
        if (atLow >= 0 || atLow < atHigh) {
            if (high >= fastest || (atLow >= 0 && atLow < atHigh)) return fastest * performance.scale;
            low = std::exchange(high, std::min(high + stride, fastest));
        } else {
            if (low <= 0) return 0;
            high = std::exchange(low, std::max(low - stride, 0.f));
        }
    }
    return 0;  // the bracket goes to and fro: no speed has grip enough
}

float Vehicle::GetHoldSpeedThrottle() const {
    const float ratio = GetRatio(gear);
    if (ratio == 0 || engineTorque.excess == 0) return 0;
    const float air = localVelocity.z - Dot(wind, orientation.Column(2));
    const float needed = performance.effectiveDrag * air * air * performance.drivenWheelRadius / ratio;
    return std::clamp((needed - engineTorque.closed) / engineTorque.excess, 0.f, 1.f);
}

float Vehicle::GetWindDrag() const {
    const float ground = localVelocity.z, air = ground - Dot(wind, orientation.Column(2));
    return (ground * ground - air * air) * performance.effectiveDrag * inverseMass;
}

float Vehicle::GetLockupBrake() const {
    const float engineBraking = GetRatio(gear) * engineTorque.closed / CountDrivenWheels();
    float most = 0;
    for (size_t i = 0; i < wheels.size(); ++i) {
        const VehicleWheelState& wheel = wheels[i];
        const float torque = wheel.rollingRadius * wheel.peakForce + (IsDriven(i) ? engineBraking : 0);
        most = std::max(most, torque * wheel.inverseBrakeTorque);
    }
    return std::min(most, 1.f);
}

float Vehicle::GetTractionThrottle() const {
    if (engineTorque.excess == 0) return 0;
    float weakest = FLT_MAX;
    for (size_t i = 0; i < wheels.size(); ++i)
        if (IsDriven(i)) weakest = std::min(weakest, wheels[i].GetUsableTorque());
    const float ratio = std::fabs(GetRatio(gear)),
                usable = ratio != 0 ? weakest / ratio * CountDrivenWheels() : 0;
    return std::clamp((usable - engineTorque.closed) / engineTorque.excess, 0.f, 1.f);
}

float Vehicle::GetRoadGrip(const RoadState& road) const {
    const float groove = float(road.groove), marbles = float(road.marbles);
    const float soaked = float(std::min(road.water, 0.5)), standing = float(road.water) - soaked;
    float change = 0;
    for (const VehicleWheelState& wheel : wheels) {
        const auto& effect = wheel.roadEffects;
        change += groove * effect.groove + marbles * effect.marbles + 2 * soaked * effect.dampness +
                  2 * standing * effect.wetness;
    }
    return 1 + change / 4;
}

float Vehicle::GetGripAt(const Waypoint& waypoint) const {
    return waypoint.grip * GetRoadGrip(waypoint.road);
}
