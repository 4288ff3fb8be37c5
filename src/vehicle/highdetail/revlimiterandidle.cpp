// What the car does between the driver's pedal and the engine: the rev limiter and the idle speed.
#include "foundation/random.h"
#include "game/vehicleslot.h"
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
    HoldPitSpeed();
    if (pitLimiter.on && !pitLimiter.reminded) RemindOfSpeedLimiter();
    throttleCut = std::max(throttleCut, (before - throttle) * 0.166);
}

void HighDetailVehicle::HoldIdle() {
    const double wanted = engine.speed <= engine.idleLow ? engine.idleThrottle
                                                         : (engine.idleHigh - engine.speed) *
                                                               engine.inverseIdleSpan * engine.idleThrottle;
    throttle = std::max(throttle, wanted);
}
