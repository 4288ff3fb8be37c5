#include "vehicle/highdetail/engine.h"

#include <cfloat>

#include "foundation/random.h"
#include "vehicle/enginetorquetable.h"
#include "vehicledata/definition/enginedefinition.h"
#include "vehicledata/setup/garagesetup.h"

CarEngine::CarEngine() = default;
CarEngine::~CarEngine() = default;

void CarEngine::Setup(const EngineDefinition& engine, const GarageSetup& setup) {
    brakingMap = setup.GetValue(GarageSetup::EngineBrakingMap) * 0.09549296585513721;
    running = false;
    speed = torque = 0;
    inverseInertia = 1 / engine.EngineInertia;
    idleThrottle = engine.IdleThrottle;
    idleLow = engine.IdleRPMLogic[0], idleHigh = engine.IdleRPMLogic[1];
    inverseIdleSpan = idleLow < idleHigh ? 1 / (idleHigh - idleLow) : double(FLT_MAX);
    revLimit = setup.GetValue(GarageSetup::RevLimit);
    limiterLow = revLimit - engine.RevLimitLogic / 2;
    limiterHigh = revLimit + engine.RevLimitLogic / 2;
    hardCutTime = engine.RevLimitHardTime;
    hardCutTimer = 0;

    curve = {};
    clampSpeed = std::clamp(2 * engine.GetTopCurveSpeed(), 0.0, EngineDefinition::highestSpeed);
    const int count = 2 + int(clampSpeed / HighDetailEngineCurve::spacing);
    for (int i = 0; i < count; ++i) {
        const auto at = engine.ComputeEngineTorque(i * HighDetailEngineCurve::spacing);
        curve.points.push_back({at.closed, at.full - at.closed});
    }
    curve.ramTorque = engine.RamEffects[0];
    curve.ramPower = engine.RamEffects[1] * HighDetailEngineCurve::spacing;
    ramFuelFactor = engine.RamEffects[2];
    ramWearFactor = engine.RamEffects[3];
    table.reset();
    if (const auto& conditions = engine.ReferenceConditions;
        conditions[0] > 0 && conditions[1] > 0 && conditions[2] > 0) {
        table = std::make_unique<EngineTorqueTable>();
        table->Build(engine, clampSpeed);
    }

    boostRevStep = engine.BoostEffects[0];
    boostFuelFactor = engine.BoostEffects[1];
    boostWearFactor = engine.BoostEffects[2];
    boostTorque = engine.BoostTorque, boostPower = engine.BoostPower;
    boostSetting = setup.general[GarageSetup::EngineBoost];
    boostSetting.choices = std::max(boostSetting.choices, 1);
    ApplyBoostLevel(boostSetting.chosen);

    onboardStarter = engine.OnboardStarter;
    starterTiming = engine.StarterTiming;
    starterThreshold = starterTiming[2];
    starterTime = 0;
}

void CarEngine::Reset() {
    boostSetting.Reset();
    table.reset();
    running = false;
}

// --- torque ---------------------------------------------------------------------------------------

double HighDetailEngineCurve::Lookup(double speed, double throttle, double ram) const {
    if (points.size() < 2) return 0;
    const double x = speed / spacing;
    const size_t i = size_t(std::fmin(std::fmax(x, 0), double(points.size() - 2)));  // NaN gives 0
    const double share = x - double(i);
    const Point &a = points[i], &b = points[i + 1];
    const double closed = a.closed + (b.closed - a.closed) * share;
    double gain = a.gain + (b.gain - a.gain) * share;
    if (gain > -closed) gain = (1 + ramTorque * ram) * (closed + gain) * boostTorque - closed;
    gain += (ramPower * ram + boostPower) * x;
    return closed + throttle * gain;
}

// With `live` the fuel that the engine takes is stored.
double CarEngine::TorqueAt(double atSpeed, double throttle, bool blown, bool live) {
    if (blown) throttle = 0;
    if (!table) return curve.Lookup(atSpeed, throttle, ramSpeed);
    EngineTorqueTable::Values values;
    const double found = table->Evaluate(atSpeed, false, throttle, ramSpeed, blown ? 0 : fuelFeed, &values);
    if (live) fuelInUse = values.fuel;
    return found;
}

// The torque fades near standstill.
double CarEngine::FindTorque(double throttle, bool blown, double step) {
    if (speed > GetBoostSpeed() + revLimit) hardCutTimer = hardCutTime;
    if (hardCutTimer > 0) {
        throttle = 0;
        hardCutTimer -= step;
    }
    constexpr double slowest = 2;
    const double turning = std::min(speed, clampSpeed);
    if (turning > slowest) return TorqueAt(turning, throttle, blown, true);
    if (turning < -slowest) return -TorqueAt(std::min(-turning, clampSpeed), 0, blown, true);
    const double closed = TorqueAt(std::fabs(turning), 0, blown, false);
    const double powered = turning >= 0 ? TorqueAt(turning, throttle, blown, true) - closed : 0;
    return turning / slowest * closed + powered;
}

// --- boost, fuel and starter ----------------------------------------------------------------------

void CarEngine::ApplyBoostLevel(int level) {
    curve.boostTorque = 1 + level * boostTorque;
    curve.boostPower = double(float(level) * float(HighDetailEngineCurve::spacing)) * boostPower;
    boostLevel = level;
}

void CarEngine::ApplyMaxBoost() {
    const int last = boostSetting.choices - 1;
    if (boostAvailable && boostLevel != last) ApplyBoostLevel(last);
}

void CarEngine::ApplySelectedBoost() {
    if (boostLevel != boostSetting.chosen) ApplyBoostLevel(boostSetting.chosen);
}

double CarEngine::GetFuelFactor() const {
    return (boostLevel * boostFuelFactor + 1) * (ramFuelFactor * ramSpeed + 1);
}

double CarEngine::GetWearFactor() const {
    return (boostLevel * boostWearFactor + 1) * (ramWearFactor * ramSpeed + 1);
}

void CarEngine::Start(bool instant) {
    running = true;
    if (instant)
        speed = std::max(speed, idleHigh);
    else if (speed < idleLow)
        starterTime = starterTiming[0] + starterTiming[2] + starterTiming[1] * double(NextRandomUnit());
}
