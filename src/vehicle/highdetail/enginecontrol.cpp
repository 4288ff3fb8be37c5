// What the car does between the driver's pedal and the engine: the rev limiter, the pit speed limiter's hold
// on the throttle, and the idle speed. The engine's heat and wear in each step.
#include "foundation/random.h"
#include "game/vehicleslot.h"
#include "racecontrol/steward.h"
#include "sound/vehicle/soundslots.h"
#include "vehicle/highdetail/highdetailvehicle.h"

// Volume and pitch vary a little each time. They travel with the event, so that all players hear the same.
void HighDetailVehicle::PostVehicleSound(int sound) const {
    if (!owner) return;
    const float level = 1 - 0.15f * NextRandomUnit(), ratio = 1 + 0.1f * NextRandomSigned();
    owner->vehicle->PostSoundEvent(2, level, uint8_t(sound), ratio);
}

void HighDetailVehicle::ManageEngineAndGearbox(int shiftLevel, int clutchAid, int flags) {
    gearboxClutch = 0;
    if (gearbox.shiftDirection != 0) ContinueGearChange(shiftLevel, clutchAid != 0, flags);
    const double boost = engine.GetBoostSpeed();
    if (engine.speed > engine.limiterLow + boost || pitLimiter.on) LimitThrottle(boost);
    if (engine.speed < engine.idleHigh && !engine.HasConditions()) HoldIdle();
    if (engine.speed <= engine.idleLow / CarEngine::stallShare && engine.starterTime <= 0 && CanStartEngine())
        StartStalledEngine(shiftLevel);
    if (engine.starterTime > 0) TurnStarter();
    FeedEngine();
    if (drivetrain.clutchEngineSpeeds[1] > 0) {  // a clutch that the engine's speed closes
        const auto [low, high] = drivetrain.clutchEngineSpeeds;
        driverClutch = 0;
        gearboxClutch =
            high > low ? std::clamp((high - engine.speed) / (high - low), 0.0, 1.0) : engine.speed <= low;
    }
}

void HighDetailVehicle::LimitThrottle(double boost) {
    const double before = throttle;
    if (engine.speed > engine.limiterLow + boost)
        throttle =
            std::min(throttle, std::max(0.0, (engine.limiterHigh + boost - engine.speed) /
                                                 std::max(1e-9, engine.limiterHigh - engine.limiterLow)));
    if (pitLimiter.on && gearbox.gear != CarGearbox::neutral) {
        constexpr double foresight = 0.04;  // s
        const Vec3d next = chassis->velocity + chassis->force * (chassis->inverseMass * foresight);
        const double speed = std::max(chassis->velocity.Length(), next.Length());
        const double band = pitLimiter.fitted ? 0.85 : 1.7;  // m/s
        throttle = std::min(throttle, std::max(0.0, (double(steward->rules.pitSpeedLimit) - speed) / band));
    }
    if (pitLimiter.on && !pitLimiter.reminded) RemindOfSpeedLimiter();
    throttleCut = std::max(throttleCut, (before - throttle) * 0.166);
}

void HighDetailVehicle::HoldIdle() {
    const double wanted = engine.speed <= engine.idleLow ? engine.idleThrottle
                                                         : (engine.idleHigh - engine.speed) *
                                                               engine.inverseIdleSpan * engine.idleThrottle;
    throttle = std::max(throttle, wanted);
}

void HighDetailVehicle::UpdateEngineCondition() {
    const double speed = std::fabs(engine.speed), fuelRate = BurnFuel(speed);
    condition.UpdateTemperatures(stepLength, speed, fuelRate,
                                 chassis->orientation.TransposeTimes(chassis->velocity).z, aero.GetWind().z);
    constexpr double walkingPace = 5;  // m/s
    if (condition.IsFailed())
        condition.CoolDown(stepLength, GetVelocity().LengthSquared() < walkingPace * walkingPace);
    else if (condition.Wear(stepLength, speed, engine.GetWearFactor()) && owner)
        owner->vehicle->SetFailureReason(FailureReason::engine);
}
