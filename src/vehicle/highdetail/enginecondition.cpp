#include "vehicle/highdetail/enginecondition.h"

#include <cfloat>

#include "foundation/random.h"
#include "foundation/units.h"
#include "game/vehicleslot.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "vehicledata/definition/enginedefinition.h"
#include "world/weather/weathersample.h"

namespace {

constexpr double failureRequested = DBL_MIN;  // what is left of the life of an engine that is to fail now

}  // namespace

void EngineCondition::Setup(const EngineDefinition& engine, double draft, double ambient) {
    oilLimit = engine.OptimumOilTemp;
    oilTemperature = waterTemperature = (oilLimit + ambient) / 2;
    oilGauge = 0;
    combustionHeat = engine.CombustionHeat;
    engineSpeedHeat = engine.EngineSpeedHeat;
    oilMinimumCooling = engine.OilMinimumCooling;
    oilWaterHeatTransfer = engine.OilWaterHeatTransfer;
    waterMinimumCooling = engine.WaterMinimumCooling;
    radiatorCoolingTerms = engine.RadiatorCooling;
    radiatorDraft = draft;
    wearSpeed = engine.LifetimeEngineRPM[0];
    wearSpeedScale = engine.LifetimeEngineRPM[1] != 0 ? 1 / engine.LifetimeEngineRPM[1] : 0;
    wearTemperature = engine.LifetimeOilTemp[0];
    wearTemperatureScale = engine.LifetimeOilTemp[1] != 0 ? 1 / engine.LifetimeOilTemp[1] : 0;
    extraWear = 0;
    failureEffects = {};
    life = engine.LifetimeAvg + engine.LifetimeVar * double(NextRandomSigned());
    if (life <= 0) life = engine.LifetimeAvg;
}

void EngineCondition::SetRadiator(double setting) {
    radiatorCooling = radiatorCoolingTerms[0] + radiatorCoolingTerms[1] * setting;
}

// Gauges follow their value slowly, and fall while the temperature is above its limit.
static void MoveGauge(double& gauge, double value, double temperature, double limit, double step) {
    constexpr double halfPi = pi / 2;
    if (temperature > limit) value *= std::max(0.0, std::sin(limit / temperature * halfPi));
    gauge += (value - gauge) * step * 4;
}

void EngineCondition::UpdateTemperatures(double step, double speed, double fuelRate, double carSpeed,
                                         double windSpeed) {
    const double ambient = GetPhysicsWeather().airTemperature;
    double cooling = oilWaterHeatTransfer[0];
    if (oilTemperature > oilLimit - 10) cooling += oilWaterHeatTransfer[1] * speed;
    const double toWater = (oilTemperature - waterTemperature) * cooling;
    oilTemperature += step * (combustionHeat * fuelRate + engineSpeedHeat * speed +
                              (ambient - oilTemperature) * oilMinimumCooling - toWater);
    MoveGauge(oilGauge, speed * 0.5358549222797928, oilTemperature, oilLimit, step);

    double air = carSpeed - windSpeed * radiatorDraft;
    constexpr double fromBehind = 0.2;
    air = air < 0 ? -air : air * fromBehind;
    waterTemperature +=
        step * ((radiatorCooling * air + waterMinimumCooling) * (ambient - waterTemperature) + toWater);
}

void EngineCondition::Ruin() { life = std::min(life, failureRequested); }

bool EngineCondition::Wear(double step, double speed, double factor) {
    // Wear by speed doubles with every so many rad/s above a reference, and wear by heat with every so many
    // kelvins.
    const double bySpeed = std::exp2((speed - wearSpeed) * wearSpeedScale);
    const double byHeat = std::exp2((oilTemperature - wearTemperature) * wearTemperatureScale);
    const bool requested = life == failureRequested;
    life -= factor * ((bySpeed + byHeat) / 2 + extraWear) * step;
    if (life > 0) return false;
    life = 0;
    Fail(!requested || NextRandomSigned() > 0.3f, bySpeed > byHeat);
    return true;
}

void EngineCondition::CoolDown(double step, bool stands) {
    constexpr double silent = -36.4, fading = -26.4;  // s: values of `life`, which counts on below 0
    if (life < silent) {
        if (extraWear > 0) extraWear = std::min(0.6, extraWear + step * 0.002);
        return;
    }
    if (!stands) return;
    const double before = life;
    life -= step;
    if (life < silent)
        failureEffects = {};
    else if (life < fading && before >= fading)
        failureEffects = {failureEffects[0] / 2, failureEffects[1] / 2, 0};
}

void EngineCondition::ShowNextFailure() {
    auto& [first, second, third] = failureEffects;
    if (first == 0 && second == 0 && third == 0)
        third = 1;
    else if (third != 0)
        first = 1, third = 0;
    else
        second = first != 0, first = 0;
}

// Chance decides what is seen of a failure, and whether the engine limps on for a while.
void EngineCondition::Fail(bool heavy, bool bySpeed) {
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
            third = weak(), life = (x - 0.4) * 250 + 1;
        else if (x >= 0.3)
            second = weak(), life = (x - 0.3) * 550 + 1;
        else
            first = weak(), life = x * 1100 + 1;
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
