// The tyres: set up from their compound, and their heat, pressure and wear.
#include <cfloat>

#include "content/catalogue/trackcatalogue.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "foundation/units.h"
#include "game/settings/plrfile.h"
#include "tyre/rigidring/rigidringtire.h"
#include "tyre/tirebrand.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "vehicledata/definition/enginedefinition.h"
#include "world/specialfx.h"
#include "world/weather/weathersample.h"

namespace {

constexpr double quarterTurn = pi / 2;

double Inverse(double value) { return value > 0 ? 1 / value : 0; }

// The key of the axle wins over the general one, and without either the factor is 1. Text that
// doesn't start with a number counts as 0.
double GetHeatMultiplier(bool front) {
    for (std::string_view key : {front ? "FrontTireHeatMult" : "RearTireHeatMult", "TireHeatMult"})
        if (const auto text = GetTrackProperty(key)) return std::strtod(text->c_str(), nullptr);
    return 1;
}

// A new tyre reads the first entry, one worn through the last.
double GetWearGrip(const std::array<double, 17>& table, double wear) {
    // A tyre at 0.9 gives place 1.6: entry 1 plus 0.6 of the way to entry 2. At 0 the place is 16;
    // there the index is held at 15 so that the entry after it exists, and the fraction of 1 reads
    // entry 16.
    const double place = (1 - wear) * double(table.size() - 1);
    const size_t i = std::min(size_t(std::max(place, 0.0)), table.size() - 2);
    return table[i] + (table[i + 1] - table[i]) * (place - double(i));
}

// By the race's rules and the track's surface.
double GetWearFactor() {
    return playerFile->Current().tireWearMultiplier.current * double(specialFX->playerTireWear);
}

}  // namespace

// The compound belongs to the axle, but just the given wheel is set up; the other wheel of the
// axle keeps its old data until its own call.
void HighDetailVehicle::SetTireCompound(int wheel, int compound) {
    (wheel < 2 ? frontCompound : rearCompound) = compound;
    SetupTire(wheel);
}

void HighDetailVehicle::SetupTire(int i) {
    // A car without a known tyre stands on the usual one, without slip curves: it slides. The log says why.
    static const TireParameters usualTire;
    const TireCompound* const compound = GetCompound(i);
    const TireParameters& tire = compound ? compound->wheels[size_t(i)] : usualTire;
    HighDetailWheel& wheel = At(i);

    wheel.tireRadius = tire.Radius;
    wheel.radiusSpinGrowth = tire.RadiusRPM;
    wheel.treadHalfWidth = tire.Width * 0.45;
    wheel.springBase = tire.SpringBase;
    wheel.springPerPressure = tire.SpringkPa;
    wheel.tireDamper = tire.Damper;
    wheel.gripSpeedFalloff = tire.SpeedEffects[0];
    wheel.peakLoadSpeedGain = tire.SpeedEffects[1];
    const auto fit = [](LoadSensitivityCurve& curve, const std::array<double, 3>& from) {
        static_cast<void>(
            curve.Fit(from[2], 1, from[0], from[1]));  // without an end load the grip is constant
    };
    fit(wheel.latLoad, tire.LoadSensLat);
    fit(wheel.longLoad, tire.LoadSensLong);
    wheel.latGripDry = tire.DryLat, wheel.latGripWetLoss = tire.DryLat - tire.WetLat;
    wheel.longGripDry = tire.DryLong, wheel.longGripWetLoss = tire.DryLong - tire.WetLong;
    wheel.latPeakSlip.Set(tire.LatPeak[0], tire.LatPeak[1], tire.LatPeak[2]);
    wheel.longPeakSlip.Set(tire.LongPeak[0], tire.LongPeak[1], tire.LongPeak[2]);
    wheel.trailFactor = tire.PneumaticTrail;
    wheel.slipHeatBase = tire.HeatBase;
    wheel.slipHeatPeakGain = tire.HeatPeak;
    wheel.lowSpeedLimit = tire.MinSpeed;
    wheel.lowSpeedInverse = Inverse(tire.MinSpeed);
    wheel.rimRadius = tire.Rim[0] > 0 ? tire.Rim[0] : tire.Radius / 2;
    wheel.rimSpring = tire.Rim[1], wheel.rimDamper = tire.Rim[2];
    // Stored squared, so it has to be compared with a squared speed.
    wheel.rimSparkSpeed2 = tire.Rim[3] * tire.Rim[3];
    wheel.rollRadiusBase = tire.EffRollRadius[0], wheel.rollRadiusSpeedGain = tire.EffRollRadius[1];
    wheel.rollRadiusLoadScale = tire.EffRollRadius[2], wheel.rollRadiusLoadExponent = tire.EffRollRadius[3];
    wheel.speedRadiusBase = tire.LoadedRadius[0], wheel.speedRadiusGain = tire.LoadedRadius[1];
    wheel.pressureSpringRate = tire.LoadedRadius[2], wheel.speedSpringGain = tire.LoadedRadius[3];
    wheel.pressureSpringBase = tire.LoadedRadius[4];
    wheel.tireRollResistance = tire.RollingResistance;

    // The order matters: SetupTireHeat reads the gripUsedScale that SetupSlipCurves finds, and
    // SetupRingTire the reference temperature that SetupTireHeat stores.
    SetupSlipCurves(wheel, tire);
    SetupTireHeat(wheel, tire);
    SetupRingTire(wheel, tire);
    // One value for the whole car, so the tyre set up last decides it.
    wetGripFactor = FindWetGripFactor(tire);
}

void HighDetailVehicle::SetupSlipCurves(HighDetailWheel& wheel, const TireParameters& tire) {
    static const TireSlipCurve noCurve;  // gives no force
    // Never returns null: a missing brand or curve gives the empty curve, so the calls below need
    // no test. The wheel keeps the bare pointer, so the curve must live as long as the wheel uses
    // it.
    const auto find = [this](const std::string& name) {
        const TireSlipCurve* const curve = tireBrand ? tireBrand->FindCurve(name) : nullptr;
        return curve ? curve : &noCurve;
    };
    wheel.latCurve = find(tire.LatCurve);
    wheel.brakingCurve = find(tire.BrakingCurve);
    wheel.tractiveCurve = find(tire.TractiveCurve);
    if (!wheel.latCurve->HasData() || !wheel.brakingCurve->HasData() || !wheel.tractiveCurve->HasData())
        TRACE(1, "Could not find one of tire slip curves %s/%s/%s", tire.LatCurve.c_str(),
              tire.BrakingCurve.c_str(), tire.TractiveCurve.c_str());
    constexpr double tinySlip = 0.0001;
    // The inverse of the curve's slope near zero slip. A value of 0.002 at 0.0001 is a slope of 20
    // and a scale of 0.05. The empty curve gives 0, and with it no sliding heat and no wear, as
    // both are multiplied by this scale.
    wheel.gripUsedScale = Inverse(wheel.latCurve->Evaluate(tinySlip, 1) / tinySlip);

    wheel.optimumCamber = tire.CamberLatLong[0];
    if (wheel.optimumCamber >= quarterTurn)
        TRACE(1, "Tire optimum camber angle should be less than 90 degrees");
    wheel.camberRiseScale = quarterTurn * Inverse(wheel.optimumCamber);
    wheel.camberFallScale = 2 * quarterTurn * Inverse(quarterTurn - wheel.optimumCamber);
    wheel.camberLatEffect = tire.CamberLatLong[1];
    wheel.camberLongEffect = tire.CamberLatLong[2] / quarterTurn;
}

void HighDetailVehicle::SetupTireHeat(HighDetailWheel& wheel, const TireParameters& tire) {
    const double optimum = tire.OptimumTemp + celsiusZero, stiffness = wheel.gripUsedScale;
    wheel.optimumTemperature = optimum;
    // An optimum of 0 degrees or less turns off what depends on it: both grip slopes, the wear and
    // the blowing.
    wheel.inverseOptimumTemperature = tire.OptimumTemp > 0 ? 1 / optimum : 0;
    wheel.referenceTemperature = tire.ReferenceTemp + celsiusZero;
    wheel.treadTemperature.fill(wheel.referenceTemperature);
    wheel.carcassTemperature = wheel.referenceTemperature;
    // Must come before SetTirePressure, which leaves the gas constant of a punctured tyre alone.
    wheel.punctured = false;
    SetTirePressure(wheel, wheel.setPressure);

    // The grip falls with the share by which the tread is too cold, or too hot. Where a hot one would have
    // lost it all it blows.
    wheel.coldGripSlope = -tire.GripTempPress[0] * wheel.inverseOptimumTemperature;
    wheel.hotGripSlope = tire.GripTempPress[1] * wheel.inverseOptimumTemperature;
    // With an optimum of 360 K and a factor of 2 the slope is 2 / 360, so the loss reaches 1 at
    // 180 K above the optimum, and the tyre blows beyond 540 K.
    wheel.blowTemperature = wheel.hotGripSlope > 0 ? 1 / wheel.hotGripSlope + optimum : DBL_MAX;
    wheel.optimumPressureBase = tire.OptimumPressureBase;
    wheel.optimumPressureLoadGain = tire.OptimumPressureMult;
    wheel.pressureGripSlope = tire.GripTempPress[2];

    const double heat = GetHeatMultiplier(wheel.wheelIndex < 2);
    wheel.rollingHeat = tire.Heating[0] * heat;
    wheel.slidingHeat = tire.Heating[1] * stiffness * heat;
    wheel.trackConduction = tire.Transfer[0];
    wheel.airCoolingBase = tire.Transfer[1], wheel.airCoolingSpeed = tire.Transfer[2];
    wheel.camberHeatSpread = Inverse(tire.HeatDistrib[0]);
    wheel.pressureHeatSpread = Inverse(tire.HeatDistrib[1]);
    wheel.carcassTransfer = tire.AirTreadRate;

    wheel.wearRate = tire.WearRate * GetWearFactor() * stiffness;
    wheel.tireWear = wheel.thermalGrip = 1;
    std::copy(tire.WearGrip.begin(), tire.WearGrip.end(), wheel.wearGripTable.begin());
    // The tyre's sixteenth value fills the last entry as well, so the grip stays level over the
    // last sixteenth of the tread.
    wheel.wearGripTable[16] = tire.WearGrip[15];
    wheel.wearGrip = GetWearGrip(wheel.wearGripTable, 1);
}

// How much of its grip the car keeps on the wettest surface.
double HighDetailVehicle::FindWetGripFactor(const TireParameters& tire) const {
    double most = 0;
    for (const TerrainMaterial& material : specialFX->materials)
        most = std::max(most, double(material.dryGrip) - double(material.wetLoss));
    const double dry = tire.DryLat + tire.DryLong;
    return dry > 0 ? most * (tire.WetLat + tire.WetLong) / dry : 0;
}

void HighDetailVehicle::SetupRingTire(HighDetailWheel& wheel, const TireParameters& tire) {
    // Without a brand there is no path to load from; a wheel that has no ring then makes
    // UsesSlipCurves choose the slip curves.
    if (!tireBrand) return;
    const std::string path = tireBrand->GetTgmPath(tire);
    const double grip = 0.8 * (tire.DryLat + tire.DryLong) / 2;
    if (!wheel.ringTire) wheel.ringTire = std::make_unique<RigidRingTire>();
    const pTavik::pmRigidBody rim = MakeRim(wheel);
    // The pressure goes from kPa to Pa. With 1.5 for both dry grips the base is 1.2, and the two
    // values passed are 1.92 and 1.32.
    wheel.ringTire->LoadFromFile(&rim, path, tire.Radius, 1.6 * grip, 1.1 * grip, wheel.setPressure * 1000,
                                 wheel.referenceTemperature);
    wheel.ringTire->wearFactor = GetWearFactor();
}

// A car without files for its rigid-ring tyres would stand on nothing.
bool HighDetailVehicle::UsesSlipCurves() const {
    // One wheel without a loaded ring puts the whole car on slip curves, so the two models are not
    // mixed.
    return playerFile->oldTireModel || !std::all_of(wheels.begin(), wheels.end(), [](const auto& wheel) {
               return wheel.ringTire && wheel.ringTire->IsLoaded();
           });
}

void HighDetailVehicle::SetTirePressure(HighDetailWheel& wheel, double pressure) {
    // The setting is kept for a punctured tyre too, so the next SetupTireHeat fills the new one to
    // it.
    wheel.setPressure = pressure;
    if (wheel.punctured) return;
    // 180 kPa at a reference of 300 K gives 0.6, and a carcass at 350 K then has 210 kPa.
    wheel.gasConstant = pressure / wheel.referenceTemperature;
    UpdateTirePressure(wheel);
}

void HighDetailVehicle::UpdateTirePressure(HighDetailWheel& wheel) {
    wheel.tirePressure = wheel.gasConstant * wheel.carcassTemperature;
    wheel.tireSpring = wheel.springPerPressure * wheel.tirePressure + wheel.springBase;
}

void HighDetailVehicle::UpdateTireHeatAndWear(HighDetailWheel& wheel, double step) {
    const WeatherSample& weather = GetPhysicsWeather();
    const double rolling =
        wheel.penetration > 0 ? std::fabs(wheel.spinRate) * wheel.rollingHeat * wheel.penetration : 0;
    // A slipHeatFactor of 1 or more means no sliding heat; 0.25 has the root 0.5 and gives half of
    // the most.
    const double slide = wheel.tireLoad > 0 ? (1 - std::min(1.0, std::sqrt(wheel.slipHeatFactor))) *
                                                  wheel.surfaceGrip * wheel.surfaceGrip * wheel.tireLoad
                                            : 0;
    const double heating = wheel.slidingHeat * slide + rolling;

    // Camber heats one shoulder more, a soft tyre both, a hard one the middle.
    const double optimumPressure = wheel.optimumPressureLoadGain * wheel.tireLoad + wheel.optimumPressureBase;
    const double camber = std::clamp(wheel.camberHeatSpread * wheel.camber, -1.0, 1.0);
    const double softness =
        std::clamp((optimumPressure - wheel.tirePressure) * wheel.pressureHeatSpread, -1.0, 1.0);
    // The shares add up to 1.5 whatever the camber and softness. The limits of -1 and 1 keep them
    // from going below 0: a hard tyre at full camber gives 0, 2.5 / 3 and 2 / 3.
    const double shares[] = {(0.5 * softness - camber + 1.5) / 3, (1.5 - softness) / 3,
                             (0.5 * softness + camber + 1.5) / 3};

    const double water = weather.GetRainDensity() + wheel.wetness + 1;
    const double airRate =
        (wheel.wheelBody->velocity.Length() * wheel.airCoolingSpeed + wheel.airCoolingBase) * water * step;
    // Held fixed through the loop so that the three zones exchange heat with the same carcass,
    // whichever comes first.
    const double carcass = wheel.carcassTemperature;
    double mean = 0;
    for (size_t zone = 0; zone < 3; ++zone) {
        double& temperature = wheel.treadTemperature[zone];
        const double before = temperature, share = shares[zone] * step;
        temperature += share * heating;
        if (wheel.penetration > 0)
            temperature += (weather.GetTrackTemperature() - before) * share * wheel.trackConduction * water;
        const double fromCarcass = (carcass - before) * wheel.carcassTransfer * step;
        temperature += (weather.airTemperature - before) * airRate + fromCarcass;
        wheel.carcassTemperature -= fromCarcass;
        mean += temperature / 3;
    }
    wheel.carcassTemperature = std::clamp(wheel.carcassTemperature, celsiusZero, 2 * celsiusZero);
    UpdateTirePressure(wheel);

    const double warmth = wheel.inverseOptimumTemperature * mean;
    const double surfaceWear = wheel.surface ? double(wheel.surface->wear) : 1;
    if (wheel.tireWear > 0) {
        // The tread left runs from 1 down to 0. Softness and camber bring the first factor from 2
        // / 3 up to 1, and the warmth counts squared: a mean 10 % above the optimum, in kelvin,
        // wears the tyre 1.21 times as fast.
        wheel.tireWear -= (std::fabs(softness) + std::fabs(camber) + 4) / 6 * wheel.wearRate * warmth *
                          warmth * slide * step * surfaceWear;
        if (wheel.tireWear <= 0) {
            wheel.tireWear = 0;
            PunctureTire(wheel.wheelIndex);
        }
    }
    wheel.wearGrip = GetWearGrip(wheel.wearGripTable, wheel.tireWear);
    if (mean > wheel.blowTemperature) PunctureTire(wheel.wheelIndex);

    const double wrongPressure = optimumPressure != 0 ? std::fabs(wheel.tirePressure - optimumPressure) *
                                                            wheel.pressureGripSlope / optimumPressure
                                                      : 0;
    // The cold slope carries a minus, so with a positive value from the tyre a tread below the
    // optimum gives a positive loss too.
    const double tooHot = mean - wheel.optimumTemperature;
    const double loss =
        std::min(1.0, (tooHot < 0 ? wheel.coldGripSlope : wheel.hotGripSlope) * tooHot + wrongPressure);
    wheel.thermalGrip = (1 - 0.5 * loss * loss) * wheel.wearGrip;
}

void HighDetailVehicle::PunctureTire(int i) {
    HighDetailWheel& wheel = At(i);
    // Keeps the factors below from being applied twice to the same tyre. They last until SetupTire
    // reads the tyre's data again.
    if (wheel.punctured) return;
    wheel.punctured = true;
    wheel.springBase *= 0.18;
    wheel.tireDamper *= 4;
    wheel.latGripDry *= 0.7, wheel.longGripDry *= 0.7;
    constexpr double mostFlatPressure = 10;  // kPa
    // A set pressure of 160 kPa gives 10, one of 20 gives 5. The wheel's spring follows at the
    // next UpdateTirePressure.
    wheel.gasConstant = std::min(mostFlatPressure, wheel.setPressure * 0.25) / wheel.referenceTemperature;
}
