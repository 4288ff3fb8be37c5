// Where an AI driver aims beside its line, and how it steers there.
#include <algorithm>

#include "ai/driver/driving.h"
#include "vehicle/vehicle.h"

namespace {

struct Span {
    float lower, upper;
};

float Mean(float a, float b) { return (a + b) / 2; }

// How far the driver may move to each side and stay on the road. To make room for a car alongside, it may
// leave the road by half of what that car asks for.
Span FindRoom(AIDriver& driver) {
    LateralControl& lateral = driver.lateral;
    Span room{lateral.lateralRoomLeft - lateral.lateralOffset,
              lateral.lateralRoomRight - lateral.lateralOffset};
    if (!driver.traffic.leftClear && lateral.lateralMax < room.lower)
        room.lower = Mean(room.lower, lateral.lateralMax);
    if (!driver.traffic.rightClear && lateral.lateralMin > room.upper)
        room.upper = Mean(room.upper, lateral.lateralMin);
    if (driver.route.IsOffMainPath() && driver.route.IsApproachingPit()) return room;

    Span walls{lateral.outerLimitLeft - lateral.lateralOffset,
               lateral.outerLimitRight - lateral.lateralOffset};
    const float error = driver.place.lineError, drift = driver.place.lateralVelocity;
    if (error < walls.lower && drift < 0) walls.lower += (error - walls.lower) / 4;
    if (error > walls.upper && drift > 0) walls.upper += (error - walls.upper) / 4;
    return {std::max(room.lower, walls.lower), std::min(room.upper, walls.upper)};
}

void SettleConflicts(LateralControl& lateral, const Span& room) {
    if (room.upper < lateral.lateralMin) lateral.lateralMin = Mean(lateral.lateralMin, room.upper);
    if (room.lower > lateral.lateralMax) lateral.lateralMax = Mean(lateral.lateralMax, room.lower);
    if (lateral.lateralMin > lateral.lateralMax)
        lateral.lateralMin = lateral.lateralMax = Mean(lateral.lateralMin, lateral.lateralMax);
}

float LimitRate(LateralControl& lateral, float wanted, float previous) {
    const float least = previous - lateral.avoidRateLeft, most = previous + lateral.avoidRateRight;
    lateral.leftIncrease = wanted < least;
    lateral.rightIncrease = wanted > most;
    return lateral.leftIncrease ? least : lateral.rightIncrease ? most : wanted;
}

float KeepInRoom(float shift, float error, const Span& room) {
    constexpr float aimStep = 0.06f, carStep = 0.04f;  // m
    if (shift > room.upper) shift = std::max(room.upper, shift - aimStep);
    if (shift < room.lower) shift = std::min(room.lower, shift + aimStep);
    if (error > room.upper) shift -= carStep;
    if (error < room.lower) shift += carStep;
    return shift;
}

// The sideways correction that was learned for the waypoint, less what the car is off its line to that side
// anyway.
float LearnedCorrection(const AIDriver& driver, const Waypoint& waypoint) {
    const float correction = driver.GetLearnedOffset(waypoint), error = driver.place.lineError;
    const float share = correction * error > 0 ? std::max(0.0f, 1 - error / correction) : 1;
    return correction * share * driver.place.rawSpeedRatio;
}

void AddLearnedCorrections(AIDriver& driver) {
    if (driver.line.currentLine != driver.talent.drivingLine) return;
    if (DistanceOffRoad(*driver.route.Ahead(), driver.place.lateralPosition) > -driver.ownWidth / 2) return;
    const auto segment = size_t(driver.aim.targetSegment);
    driver.aim.nearLateral += LearnedCorrection(driver, *driver.route.lookAhead[segment]);
    driver.aim.farLateral += LearnedCorrection(driver, *driver.route.lookAhead[segment + 1]);
}

}  // namespace

BoundChange LateralControl::NarrowUpperBound(float value) {
    if (value >= lateralMax) return BoundChange::none;
    lateralMax = value;
    if (value >= lateralMin) return BoundChange::moved;
    lateralMin = lateralMax = 0.7f * lateralMin + 0.3f * value;
    return BoundChange::crossed;
}

BoundChange LateralControl::NarrowLowerBound(float value) {
    if (value <= lateralMin) return BoundChange::none;
    lateralMin = value;
    if (value <= lateralMax) return BoundChange::moved;
    lateralMin = lateralMax = 0.7f * lateralMax + 0.3f * value;
    return BoundChange::crossed;
}

void LateralControl::RaiseAvoidRate(Side side, float rate) {
    float& current = side == Side::left ? avoidRateLeft : avoidRateRight;
    if (rate > current) current = std::min(rate, fastestAvoidRate);
}

void LateralControl::RaiseBaseAvoidRate(Side side, float rate) {
    float& current = side == Side::left ? baseAvoidRateLeft : baseAvoidRateRight;
    if (rate > current) current = std::min(rate, fastestAvoidRate);
}

void AIDriver::RaiseAvoidRateScaled(Side side, float rate) {
    const float scale =
        std::min(1.0f, stepInterval * place.currentSpeed * 13 / std::max(aim.lookAheadDistance, 1.0f));
    lateral.RaiseAvoidRate(side, std::min(rate, LateralControl::fastestAvoidRate) * scale);
}

void AIDriver::UpdateSteeringTargets() {
    line.lineBlend = std::max(0.0f, line.lineBlend - line.lineBlendRate);
    const Waypoint &near = *route.lookAhead[size_t(aim.targetSegment)],
                   &far = *route.lookAhead[size_t(aim.targetSegment) + 1];
    aim.nearLateral = GetBlendedLineOffset(near, lateral.lateralOffset);
    aim.farLateral = GetBlendedLineOffset(far, lateral.lateralOffset);
    lateral.edgeLimitLeft =
        std::lerp(-near.roadLeft - aim.nearLateral, -far.roadLeft - aim.farLateral, aim.targetFraction);
    lateral.edgeLimitRight =
        std::lerp(near.roadRight - aim.nearLateral, far.roadRight - aim.farLateral, aim.targetFraction);
}

void AIDriver::UpdateLateralTarget() {
    const Span room = FindRoom(*this);
    SettleConflicts(lateral, room);

    float shift = 0;
    if (!route.IsOffMainPath() && !DoesEditorForceAnyLine())
        shift = std::sin(driverClock / lateral.weavePeriod) * lateral.weaveAmplitude * lateral.weaveRamp;
    shift = std::clamp(shift, lateral.lateralMin, lateral.lateralMax);
    shift = LimitRate(lateral, shift, lateral.lateralShift - lateral.mistakeShift);
    if (state != DriverState::gimpped) shift = KeepInRoom(shift, place.lineError, room);
    AddLearnedCorrections(*this);
    if (lateral.lateralOverride != 0) shift = lateral.lateralOverride;

    const bool runsWide = driverClock < mistakes.mistakeWideUntil && std::abs(speed.turnSum) > 0.01;
    lateral.mistakeShift = runsWide ? (speed.turnSum < 0 ? 1.5f : -1.5f) : 0;
    lateral.lateralShift = shift + lateral.mistakeShift;
}

void AIDriver::ComputeSteering() {
    const Waypoint &near = *route.lookAhead[size_t(aim.targetSegment)],
                   &far = *route.lookAhead[size_t(aim.targetSegment) + 1];
    const Vec3 target = Vec3Lerp(near.position + near.perpendicular * aim.nearLateral,
                                 far.position + far.perpendicular * aim.farLateral, aim.targetFraction);
    const Vec3 across = Vec3Lerp(near.perpendicular, far.perpendicular, aim.targetFraction);
    const Vec3 right = Cross(route.Behind()->normal, place.heading);
    const Vec3 aimPoint = target + across * lateral.lateralShift;
    aim.aimPoint = Vec3d(aimPoint);

    const float lock = aim.steeringLockAngle * talent.steeringLock;
    float steering;
    if (const float alignment = Dot(across, right); alignment > 0.1f) {
        // Where the car would cross the target's line if it went straight on.
        const float crossing = Dot(place.position - target, right) / alignment;
        const float distance = (target + across * crossing - place.position).Length();
        steering = std::atan2(lateral.lateralShift - crossing, distance) / lock;
    } else {
        const float beside = Dot(aimPoint - place.position, right),
                    ahead = Dot(aimPoint - place.position, place.heading);
        // when the aim lies straight behind the car, it may turn either way, as long as the wheel is turned
        steering = ahead > 0 ? std::atan(beside / ahead) / lock : beside < -0.1f ? -1 : 1;
    }
    if (recovery.IsReversing()) steering = -steering;
    controls.steerOut =
        std::isnan(steering) || state == DriverState::exitingGarage ? 0 : std::clamp(steering, -1.0f, 1.0f);
    if (line.lineBlend == 1) lateral.lateralShift = lateral.mistakeShift = 0;
}
