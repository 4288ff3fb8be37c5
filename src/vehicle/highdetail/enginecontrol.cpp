// What happens between the driver's pedals and the engine: the limiters, the idle speed, starting and
// stopping, and what its running costs.
#include <cfloat>

#include "foundation/random.h"
#include "foundation/text.h"
#include "game/vehicleslot.h"
#include "hud/onscreen.h"
#include "input/controls.h"
#include "input/hwinput.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "sound/vehicle/soundslots.h"
#include "vehicle/highdetail/highdetailvehicle.h"

namespace {

constexpr double stallShare = 128;  // the engine has stalled below this part of its idle speed

// The random table as a function of a steadily growing value: smooth, and the same for all who ask.
double TableNoise(double position) {
    const double whole = std::floor(position);
    const size_t i = size_t(std::fmod(whole, randomTableSize) + randomTableSize) % randomTableSize;
    const auto& table = GetRandomTables().unit;
    const double a = double(table[i]), b = double(table[(i + 1) % randomTableSize]);
    return a + (b - a) * (position - whole);
}

}  // namespace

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
    if (engine.speed <= engine.idleLow / stallShare && engine.starterTime <= 0 && CanStartEngine())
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

// --- limiters -------------------------------------------------------------------------------------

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

void HighDetailVehicle::RemindOfSpeedLimiter() {
    if (!owner || owner->pitState->inPitLane) return;
    if (specialControl) {
        ToggleSpeedLimiter();
        return;
    }
    pitLimiter.reminded = true;
    const std::string control = GetControlDescription(CC_SpeedLimiter);
    PostAddMessageEvent(
        control.empty() || control == "-EMPTY-"
            ? TranslateText("Your speed limiter is on but you haven't assigned a control to turn it off")
            : TranslateText("Turn off speed limiter:") + " " + TranslateText(control));
}

void HighDetailVehicle::ToggleSpeedLimiter() {
    if (engine.running && aids[aidAutopit] == 0 && pitLimiter.fitted) SetSpeedLimiter(!pitLimiter.on, false);
}

void HighDetailVehicle::SetSpeedLimiter(bool on, bool silent) {
    if (on == pitLimiter.on) return;
    pitLimiter.on = on;
    pitLimiter.reminded = false;
    if (!silent && pitLimiter.fitted) PostVehicleSound(SoundSlot::speedLimiterToggle);
}

// --- idling and starting --------------------------------------------------------------------------

void HighDetailVehicle::HoldIdle() {
    const double wanted = engine.speed <= engine.idleLow ? engine.idleThrottle
                                                         : (engine.idleHigh - engine.speed) *
                                                               engine.inverseIdleSpan * engine.idleThrottle;
    throttle = std::max(throttle, wanted);
}

bool HighDetailVehicle::CanStartEngine() const {
    if (condition.IsFailed() || tank.fuel <= 0 || !engine.running) return false;
    const bool inPits = owner && owner->pitState->inPitLane;  // the crew brings a starter
    return engine.onboardStarter || (inPits && GetVelocity().LengthSquared() < 1);
}

void HighDetailVehicle::StartStalledEngine(int shiftLevel) {
    constexpr double patience = -3;  // s
    const char* const message = "Select neutral or disengage clutch to start engine";
    if (shiftLevel >= 2) RequestGear(CarGearbox::neutral, GearReason::automatic);
    if (gearbox.gear == CarGearbox::neutral || driverClutch == 1) return StartEngine(false);
    const double before = engine.starterTime;
    engine.starterTime -= stepLength;
    if (engine.starterTime < patience && before >= patience) PostAddMessageEvent(TranslateText(message));
}

void HighDetailVehicle::TurnStarter() {
    const double before = engine.starterTime;
    engine.starterTime -= stepLength;
    if (before > engine.starterThreshold && engine.starterTime <= engine.starterThreshold &&
        engine.speed < engine.idleLow / stallShare)
        PostVehicleSound(SoundSlot::engineStarting);
    if (engine.starterTime > 0) return;
    engine.starterTime = 0;
    if (gearbox.gear != CarGearbox::neutral && driverClutch != 1) return;
    PostRemoveMessageEvent(TranslateText("Select neutral or disengage clutch to start engine"));
    if (engine.speed >= engine.idleHigh) return;
    engine.speed = std::min(engine.speed + stepLength * engine.idleHigh * 9, engine.idleHigh);
    if (engine.speed < engine.idleHigh) engine.starterTime = DBL_MIN;  // on in the next step
}

// --- fuel and condition ---------------------------------------------------------------------------

double HighDetailVehicle::SmoothNoise() const { return TableNoise(4 * simTime); }

// An almost empty tank starves the engine now and then, and a damaged one misfires in time with its speed.
void HighDetailVehicle::FeedEngine() {
    constexpr double enough = 0.9;  // l
    const double fuel = tank.fuel;
    engine.fuelFeed = !engine.running || fuel <= 0 ? 0
                      : fuel >= enough             ? 1
                                                   : std::min(1.0, fuel + 0.1 + 1.5 * SmoothNoise());
    if (condition.extraWear > 0) {
        const double noise =
            TableNoise(std::fmod(std::fabs(simTime / engine.revLimit * engine.speed * 11.5), 2147483647.0));
        engine.fuelFeed *= 1 - condition.extraWear * noise * noise;
    }
    if (!engine.HasConditions()) throttle *= engine.fuelFeed;
}

double HighDetailVehicle::GetFuelPressure() const {
    constexpr double full = 58.5, enough = 4.4;  // kPa, l
    const double fuel = tank.fuel;
    if (fuel <= 0) return 0;
    if (fuel >= enough) return full;
    const double low = 0.25 * std::max(0.0, fuel - 0.4), high = 0.25 * std::min(fuel, 4.0);
    return full * (low + SmoothNoise() * (high - low));
}

// Burns fuel and keeps the tank's weight; gives the rate that also heats the engine.
double HighDetailVehicle::BurnFuel(double speed) {
    if (tank.fuel <= 0) return 0;
    const double rate = engine.HasConditions() ? engine.fuelInUse * tank.consumption * speed
                                               : engine.GetFuelFactor() * tank.consumption * throttle * speed;
    tank.fuel -= tank.consumptionScale * rate;
    if (tank.fuel <= 0) {
        tank.fuel = 0;
        if (owner) owner->vehicle->SetFailureReason(FailureReason::fuel);
    }
    if (tank.body) {
        double mass = tank.FindMass() + (owner ? double(owner->penaltyMass) : 0);
        for (size_t aid = 0; aid < aids.size(); ++aid) {
            const auto& levels = aidTuning.penalties[aid];
            mass += levels[std::min(size_t(aids[aid]), levels.size() - 1)];
        }
        tank.SetMass(mass);
    }
    return rate;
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
