// Services around the engine: boost, fuel feed, the speed limiter's switch, starting and stopping, and its
// condition from the fuel to the failure.
#include <cfloat>

#include "foundation/random.h"
#include "foundation/units.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "game/vehicleslot.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "sound/vehicle/soundslots.h"
#include "vehicle/enginetorquetable.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "vehicledata/definition/enginedefinition.h"
#include "world/weather/weathersample.h"

namespace {

constexpr double failureRequested = DBL_MIN;  // what is left of the life of an engine that is to fail now

// The random table as a function of a steadily growing value: smooth, and the same for all who ask.
double TableNoise(double position) {
    const double whole = std::floor(position);
    const size_t i = size_t(std::fmod(whole, randomTableSize) + randomTableSize) % randomTableSize;
    const auto& table = GetRandomTables().unit;
    const double a = double(table[i]), b = double(table[(i + 1) % randomTableSize]);
    return a + (b - a) * (position - whole);
}

}  // namespace

// A vehicle sound that every instance plays with the same small differences from time to time.
void HighDetailVehicle::PostVehicleSound(int sound) const {
    if (!owner || !eventQueues) return;
    const float level = 1 - 0.15f * NextRandomUnit(), ratio = 1 + 0.1f * NextRandomSigned();
    constexpr int priority = 2;
    const std::array<uint8_t, 3> payload = PackLevelAndRatio(priority, level, uint8_t(sound), ratio);
    const EventHandle event = eventQueues->stepB.AddEvent();
    event->Init(Delivery::repeated, EventCategory::vfx, float(game->GetSimTime()), VfxEvent::VehSoundStart,
                int(payload.size()), owner->index);
    for (size_t i = 0; i < payload.size(); ++i) event->Put(int(i), payload[i]);
}

// --- services -------------------------------------------------------------------------------------

void HighDetailVehicle::ApplyBoostLevel(int level) {
    torqueCurve.boostTorque = 1 + level * boostTorque;
    torqueCurve.boostPower = double(float(level) * float(HighDetailEngineCurve::spacing)) * boostPower;
    boostLevel = level;
}

double HighDetailVehicle::SmoothNoise() const { return TableNoise(4 * simTime); }

// An almost empty tank starves the engine now and then.
double HighDetailVehicle::GetFuelFeed() const {
    constexpr double enough = 0.9;  // l
    if (!engineRunning || fuel <= 0) return 0;
    return fuel >= enough ? 1 : std::min(1.0, fuel + 0.1 + 1.5 * SmoothNoise());
}

double HighDetailVehicle::GetFuelPressure() const {
    constexpr double full = 58.5, enough = 4.4;  // kPa, l
    if (fuel <= 0) return 0;
    if (fuel >= enough) return full;
    const double low = 0.25 * std::max(0.0, fuel - 0.4), high = 0.25 * std::min(fuel, 4.0);
    return full * (low + SmoothNoise() * (high - low));
}

// A damaged engine misfires, in time with its speed.
void HighDetailVehicle::FeedEngine() {
    fuelFeed = GetFuelFeed();
    if (extraWear > 0) {
        const double noise =
            TableNoise(std::fmod(std::fabs(simTime / revLimit * engineSpeed * 11.5), 2147483647.0));
        fuelFeed *= 1 - extraWear * noise * noise;
    }
    if (!engineConditions) throttle *= fuelFeed;
}

void HighDetailVehicle::SetSpeedLimiter(bool on, bool silent) {
    if (on == speedLimiterOn) return;
    speedLimiterOn = on;
    limiterReminderShown = false;
    if (!silent && speedLimiterFitted) PostVehicleSound(SoundSlot::speedLimiterToggle);
}

// --- starting and stopping ------------------------------------------------------------------------

void HighDetailVehicle::StartEngine(bool instant) {
    engineRunning = true;
    if (instant)
        engineSpeed = std::max(engineSpeed, idleHigh);
    else if (engineSpeed < idleLow)
        starterTime = starterTiming[0] + starterTiming[2] + starterTiming[1] * double(NextRandomUnit());
}

void HighDetailVehicle::StopEngine() { engineRunning = false; }

void HighDetailVehicle::BlowEngine() { engineLife = std::min(engineLife, failureRequested); }

bool HighDetailVehicle::CanStartEngine() const {
    if (engineLife <= 0 || fuel <= 0 || !engineRunning) return false;
    const bool inPits = owner && owner->pitState->inPitLane;  // the crew brings a starter
    return onboardStarter || (inPits && GetVelocity().LengthSquared() < 1);
}

// --- condition ------------------------------------------------------------------------------------

// Burns fuel and keeps the tank's weight; gives the rate that also heats the engine.
double HighDetailVehicle::BurnFuel(double speed) {
    if (fuel <= 0) return 0;
    const double rate = engineConditions
                            ? engineFuel * fuelConsumption * speed
                            : (boostLevel * boostFuelFactor + 1) * (ramFuelFactor * ramSpeed + 1) *
                                  fuelConsumption * throttle * speed;
    fuel -= fuelConsumptionScale * rate;
    if (fuel <= 0) {
        fuel = 0;
        if (owner) owner->vehicle->SetFailureReason(FailureReason::fuel);
    }
    if (fuelTank) {
        constexpr double emptyTank = 0.5;  // kg
        double mass = fuelDensity * fuel + emptyTank + (owner ? double(owner->penaltyMass) : 0);
        for (size_t aid = 0; aid < aids.size(); ++aid)
            mass +=
                aidTuning.penalties[aid][std::min(size_t(aids[aid]), aidTuning.penalties[aid].size() - 1)];
        fuelTank->mass = mass;
        fuelTank->inverseMass = 1 / mass;
    }
    return rate;
}

// Gauges follow their value slowly, and fall once it has boiled.
static void MoveGauge(double& gauge, double value, double temperature, double limit, double step) {
    constexpr double halfPi = pi / 2;
    if (temperature > limit) value *= std::max(0.0, std::sin(limit / temperature * halfPi));
    gauge += (value - gauge) * step * 4;
}

void HighDetailVehicle::UpdateTemperatures(double speed, double fuelRate) {
    const double ambient = GetPhysicsWeather().airTemperature;
    double cooling = oilWaterHeatTransfer[0];
    if (oilTemperature > oilLimit - 10) cooling += oilWaterHeatTransfer[1] * speed;
    const double toWater = (oilTemperature - waterTemperature) * cooling;
    oilTemperature += stepLength * (combustionHeat * fuelRate + engineSpeedHeat * speed +
                                    (ambient - oilTemperature) * oilMinimumCooling - toWater);
    MoveGauge(oilGauge, speed * 0.5358549222797928, oilTemperature, oilLimit, stepLength);

    double air = chassis->orientation.TransposeTimes(chassis->velocity).z - airFlow.base.z * radiatorDraft;
    constexpr double fromBehind = 0.2;
    air = air < 0 ? -air : air * fromBehind;
    waterTemperature +=
        stepLength * ((radiatorCooling * air + waterMinimumCooling) * (ambient - waterTemperature) + toWater);
}

void HighDetailVehicle::UpdateEngineCondition() {
    const double speed = std::fabs(engineSpeed);
    UpdateTemperatures(speed, BurnFuel(speed));
    if (engineLife <= 0) return CoolFailedEngine();

    // Each doubles with its step above the reference.
    const double bySpeed = std::exp2((speed - wearSpeed) * wearSpeedScale);
    const double byHeat = std::exp2((oilTemperature - wearTemperature) * wearTemperatureScale);
    const bool requested = engineLife == failureRequested;
    engineLife -= (boostLevel * boostWearFactor + 1) * (ramWearFactor * ramSpeed + 1) *
                  ((bySpeed + byHeat) / 2 + extraWear) * stepLength;
    if (engineLife > 0) return;
    engineLife = 0;
    if (owner) owner->vehicle->SetFailureReason(FailureReason::engine);
    FailEngine(!requested || NextRandomSigned() > 0.3f, bySpeed > byHeat);
}

// After the failure the effects die down while the car stands.
void HighDetailVehicle::CoolFailedEngine() {
    constexpr double silent = -36.4, fading = -26.4;  // of the life's countdown
    if (engineLife < silent) {
        if (extraWear > 0) extraWear = std::min(0.6, extraWear + stepLength * 0.002);
        return;
    }
    if (GetVelocity().LengthSquared() >= 25) return;
    const double before = engineLife;
    engineLife -= stepLength;
    if (engineLife < silent)
        failureEffects = {};
    else if (engineLife < fading && before >= fading)
        failureEffects = {failureEffects[0] / 2, failureEffects[1] / 2, 0};
}

// Chance decides what is seen of it, and whether the engine limps on for a while.
void HighDetailVehicle::FailEngine(bool heavy, bool bySpeed) {
    auto& [first, second, third] = failureEffects;
    const bool isFirst = first == 0 && second == 0 && third == 0;
    const double draw = double(NextRandomUnit());
    const auto strong = [] { return 1 - double(NextRandomUnit()) * 0.3; };
    const auto weak = [] { return double(NextRandomSigned()) * 0.4 - 0.1; };
    if (isFirst && draw >= 0.5) {
        const double which = heavy ? double(NextRandomUnit()) : 1;
        if (which < 0.4)
            first = 1;
        else if (which < 0.65)
            second = 1;
        else if (which < 0.9)
            third = 1;
    } else if (isFirst && heavy) {
        const double x = std::clamp(draw + (bySpeed ? 0.04 : -0.04), 0.0, 0.5);
        if (x >= 0.4)
            third = weak(), engineLife = (x - 0.4) * 250 + 1;
        else if (x >= 0.3)
            second = weak(), engineLife = (x - 0.3) * 550 + 1;
        else
            first = weak(), engineLife = x * 1100 + 1;
        extraWear = double(NextRandomSigned()) * 0.1 + 0.15;
        return;
    } else if (first != 0) {
        first = strong();
        if (const double more = double(NextRandomUnit()); more < 0.2) second = more + 0.1;
    } else if (second != 0) {
        second = strong();
        const double more = double(NextRandomUnit());
        if (more < 0.2)
            first = more + 0.1;
        else if (more < 0.8)
            third = strong();
    } else if (third != 0) {
        third = strong();
        second = strong();
    }
    extraWear = 0;
}
