// The tyres: set up from their compound; their heat, pressure and wear.
#include <cfloat>

#include "content/catalogue/trackcatalogue.h"
#include "foundation/tracelog.h"
#include "foundation/units.h"
#include "game/settings/plrfile.h"
#include "tyre/rigidring/rigidringtire.h"
#include "tyre/tirebrand.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "world/specialfx.h"
#include "world/weather/weathersample.h"

namespace {

constexpr double quarterTurn = pi / 2;

// Zero, negative and NaN values give 0, which switches off the term that the result scales.
double Inverse(double value) { return value > 0 ? 1 / value : 0; }

double GetHeatMultiplier(bool front) {
    for (std::string_view key : {front ? "FrontTireHeatMult" : "RearTireHeatMult", "TireHeatMult"})
        if (const auto text = GetTrackProperty(key)) return std::strtod(text->c_str(), nullptr);
    return 1;
}

// A new tyre reads the first entry, one worn through the last.
double GetWearGrip(const std::array<double, 17>& table, double wear) {
    // A tyre at 0.5 gives place 8 and reads entry 8 exactly. The index below stops at 15, so at 0
    // the fraction of 1 reaches entry 16.
    const double place = (1 - wear) * double(table.size() - 1);
    // In this order the greater of 0 and NaN is 0.
    const size_t i = std::min(size_t(std::max(0.0, place)), table.size() - 2);
    return table[i] + (table[i + 1] - table[i]) * (place - double(i));
}

// How fast tyres wear by the session's rules and the track's surface.
double GetWearFactor() {
    // Read when a tyre is set up and stored with it, so a later change of the rules waits for the
    // next setup.
    return playerFile->Current().tireWearMultiplier.current * double(specialFX->playerTireWear);
}

}  // namespace

// Fills the wheel from the tyre's data. The three calls at the end build on each other: SetHeat
// takes gripUsedScale from SetSlipCurves, and SetRing the reference temperature from SetHeat.
// Running it again also undoes the factors that Puncture left on the wheel's spring, damper and
// grip.
void HighDetailWheel::SetupTire(const TireBrand* brand, const TireParameters& tire) {
    tireRadius = tire.Radius;
    radiusSpinGrowth = tire.RadiusRPM;
    treadHalfWidth = tire.Width * 0.45;
    springBase = tire.SpringBase;
    springPerPressure = tire.SpringkPa;
    tireDamper = tire.Damper;
    gripSpeedFalloff = tire.SpeedEffects[0];
    peakLoadSpeedGain = tire.SpeedEffects[1];
    const auto fit = [](LoadSensitivityCurve& curve, const std::array<double, 3>& from) {
        static_cast<void>(
            curve.Fit(from[2], 1, from[0], from[1]));  // without an end load the grip is constant
    };
    fit(latLoad, tire.LoadSensLat);
    fit(longLoad, tire.LoadSensLong);
    // Kept as the dry grip and what the wet takes off: 1.8 dry and 1.3 wet are stored as 1.8 and
    // 0.5.
    latGripDry = tire.DryLat, latGripWetLoss = tire.DryLat - tire.WetLat;
    longGripDry = tire.DryLong, longGripWetLoss = tire.DryLong - tire.WetLong;
    latPeakSlip.Set(tire.LatPeak[0], tire.LatPeak[1], tire.LatPeak[2]);
    longPeakSlip.Set(tire.LongPeak[0], tire.LongPeak[1], tire.LongPeak[2]);
    trailFactor = tire.PneumaticTrail;
    slipHeatBase = tire.HeatBase;
    slipHeatPeakGain = tire.HeatPeak;
    lowSpeedLimit = tire.MinSpeed;
    lowSpeedInverse = Inverse(tire.MinSpeed);
    rimRadius = tire.Rim[0] > 0 ? tire.Rim[0] : tire.Radius / 2;
    rimSpring = tire.Rim[1], rimDamper = tire.Rim[2];
    rimSparkSpeed2 = tire.Rim[3] * tire.Rim[3];
    rollRadiusBase = tire.EffRollRadius[0], rollRadiusSpeedGain = tire.EffRollRadius[1];
    rollRadiusLoadScale = tire.EffRollRadius[2], rollRadiusLoadExponent = tire.EffRollRadius[3];
    speedRadiusBase = tire.LoadedRadius[0], speedRadiusGain = tire.LoadedRadius[1];
    pressureSpringRate = tire.LoadedRadius[2], speedSpringGain = tire.LoadedRadius[3];
    pressureSpringBase = tire.LoadedRadius[4];
    tireRollResistance = tire.RollingResistance;

    SetSlipCurves(brand, tire);
    SetHeat(tire);
    SetRing(brand, tire);
}

// The wheel ends up with bare pointers to curves it doesn't own. They are not null, as a missing
// brand or curve is replaced by the shared empty one.
void HighDetailWheel::SetSlipCurves(const TireBrand* brand, const TireParameters& tire) {
    static const TireSlipCurve noCurve;  // gives no force
    const auto find = [brand](const std::string& name) {
        const TireSlipCurve* const curve = brand ? brand->FindCurve(name) : nullptr;
        return curve ? curve : &noCurve;
    };
    latCurve = find(tire.LatCurve);
    brakingCurve = find(tire.BrakingCurve);
    tractiveCurve = find(tire.TractiveCurve);
    if (!latCurve->HasData() || !brakingCurve->HasData() || !tractiveCurve->HasData())
        TRACE(1, "Could not find one of tire slip curves %s/%s/%s", tire.LatCurve.c_str(),
              tire.BrakingCurve.c_str(), tire.TractiveCurve.c_str());
    constexpr double tinySlip = 0.0001;
    // Sliding heat and wear are multiplied by this inverse slope, so a tyre without a lateral
    // curve neither heats by sliding nor wears.
    gripUsedScale = Inverse(latCurve->Evaluate(tinySlip, 1) / tinySlip);

    optimumCamber = tire.CamberLatLong[0];
    if (optimumCamber >= quarterTurn) TRACE(1, "Tire optimum camber angle should be less than 90 degrees");
    // The rise maps camber from 0 to the optimum onto a quarter turn; the fall maps the rest, up
    // to a quarter turn, onto a half turn. With an optimum of 0.1 rad the scales are about 15.7
    // and 2.14.
    camberRiseScale = quarterTurn * Inverse(optimumCamber);
    camberFallScale = 2 * quarterTurn * Inverse(quarterTurn - optimumCamber);
    camberLatEffect = tire.CamberLatLong[1];
    camberLongEffect = tire.CamberLatLong[2] / quarterTurn;
}

void HighDetailWheel::SetHeat(const TireParameters& tire) {
    const double optimum = tire.OptimumTemp + celsiusZero, stiffness = gripUsedScale;
    optimumTemperature = optimum;
    inverseOptimumTemperature = tire.OptimumTemp > 0 ? 1 / optimum : 0;
    referenceTemperature = tire.ReferenceTemp + celsiusZero;
    treadTemperature.fill(referenceTemperature);
    carcassTemperature = referenceTemperature;
    // Cleared first, or SetPressure would return early and leave the gas constant of the flat
    // tyre.
    punctured = false;
    SetPressure(setPressure);

    // The grip falls with the share by which the tread is too cold, or too hot. A tyre that is so hot that it
    // would have lost all grip blows.
    coldGripSlope = -tire.GripTempPress[0] * inverseOptimumTemperature;
    hotGripSlope = tire.GripTempPress[1] * inverseOptimumTemperature;
    // With an optimum of 350 K and a slope of 0.004 the grip would be gone 250 K above it, so the
    // tyre blows beyond 600 K. Without a slope the limit is out of reach.
    blowTemperature = hotGripSlope > 0 ? 1 / hotGripSlope + optimum : DBL_MAX;
    optimumPressureBase = tire.OptimumPressureBase;
    optimumPressureLoadGain = tire.OptimumPressureMult;
    pressureGripSlope = tire.GripTempPress[2];

    const double heat = GetHeatMultiplier(wheelIndex < 2);
    rollingHeat = tire.Heating[0] * heat;
    slidingHeat = tire.Heating[1] * stiffness * heat;
    trackConduction = tire.Transfer[0];
    airCoolingBase = tire.Transfer[1], airCoolingSpeed = tire.Transfer[2];
    camberHeatSpread = Inverse(tire.HeatDistrib[0]);
    pressureHeatSpread = Inverse(tire.HeatDistrib[1]);
    carcassTransfer = tire.AirTreadRate;

    wearRate = tire.WearRate * GetWearFactor() * stiffness;
    tireWear = thermalGrip = 1;
    std::copy(tire.WearGrip.begin(), tire.WearGrip.end(), wearGripTable.begin());
    // Makes the last two entries equal: a tyre with 1 / 32 left reads place 15.5, between them,
    // and has the grip of a fully worn one.
    wearGripTable[16] = tire.WearGrip[15];
    wearGrip = GetWearGrip(wearGripTable, 1);
}

// An existing ring is loaded again, not replaced. At the first setup there is no ring yet when
// SetPressure runs, so the pressure reaches it with the load here.
void HighDetailWheel::SetRing(const TireBrand* brand, const TireParameters& tire) {
    if (!brand) return;
    const std::string path = brand->GetTgmPath(tire);
    const double grip = 0.8 * (tire.DryLat + tire.DryLong) / 2;
    if (!ringTire) ringTire = std::make_unique<RigidRingTire>();
    const pTavik::pmRigidBody rim = MakeRim();
    ringTire->LoadFromFile(&rim, path, tire.Radius, 1.6 * grip, 1.1 * grip, setPressure * 1000,
                           referenceTemperature);
    ringTire->wearFactor = GetWearFactor();
}

// Needs the reference temperature, by which it divides, so SetHeat stores that first. A punctured
// tyre notes the new setting but stays flat, and its ring isn't inflated.
void HighDetailWheel::SetPressure(double pressure) {
    setPressure = pressure;
    if (punctured) return;
    gasConstant = pressure / referenceTemperature;
    UpdatePressure();
    if (ringTire) ringTire->Inflate(pressure * 1000, referenceTemperature);
}

void HighDetailWheel::UpdatePressure() {
    tirePressure = gasConstant * carcassTemperature;
    tireSpring = springPerPressure * tirePressure + springBase;
}

void HighDetailWheel::UpdateHeatAndWear(double step) {
    const WeatherSample& weather = GetPhysicsWeather();
    const double rolling = penetration > 0 ? std::fabs(spinRate) * rollingHeat * penetration : 0;
    // No load means no sliding heat. The surface's grip counts squared, so half the grip gives a
    // quarter of the heat at the same slip and load.
    const double slide =
        tireLoad > 0 ? (1 - std::min(1.0, std::sqrt(slipHeatFactor))) * surfaceGrip * surfaceGrip * tireLoad
                     : 0;
    const double heating = slidingHeat * slide + rolling;

    const double optimumPressure = optimumPressureLoadGain * tireLoad + optimumPressureBase;
    // Camber heats one shoulder more than the other. Too little pressure heats both shoulders more, too much
    // the middle.
    const double lean = std::clamp(camberHeatSpread * camber, -1.0, 1.0);
    const double softness = std::clamp((optimumPressure - tirePressure) * pressureHeatSpread, -1.0, 1.0);
    // With neither softness nor lean each zone gets 0.5. A softness of 1 gives 2 / 3, 1 / 6 and 2
    // / 3. The sum stays 1.5, so pressure and camber move the heat about without adding to it.
    const double shares[] = {(0.5 * softness - lean + 1.5) / 3, (1.5 - softness) / 3,
                             (0.5 * softness + lean + 1.5) / 3};

    const double water = weather.GetRainDensity() + wetness + 1;
    const double airRate = (wheelBody->velocity.Length() * airCoolingSpeed + airCoolingBase) * water * step;
    const double carcass = carcassTemperature;
    double mean = 0;
    for (size_t zone = 0; zone < 3; ++zone) {
        double& temperature = treadTemperature[zone];
        const double before = temperature, share = shares[zone] * step;
        temperature += share * heating;
        if (penetration > 0)
            temperature += (weather.GetTrackTemperature() - before) * share * trackConduction * water;
        // Positive when the carcass is the warmer one. What the zone gains here is taken from the
        // carcass below.
        const double fromCarcass = (carcass - before) * carcassTransfer * step;
        temperature += (weather.airTemperature - before) * airRate + fromCarcass;
        carcassTemperature -= fromCarcass;
        mean += temperature / 3;
    }
    carcassTemperature = std::clamp(carcassTemperature, celsiusZero, 2 * celsiusZero);
    UpdatePressure();

    const double warmth = inverseOptimumTemperature * mean;
    const double surfaceWear = surface ? double(surface->wear) : 1;
    // A tyre that is already worn through skips this, so its wear stays at 0 and isn't worked out
    // again.
    if (tireWear > 0) {
        const double worn = (std::fabs(softness) + std::fabs(lean) + 4) / 6 * wearRate * warmth * warmth *
                            slide * step * surfaceWear;
        tireWear = std::min(tireWear - worn, 1.0);
        if (tireWear <= 0) {
            tireWear = 0;
            Puncture();
        }
    }
    wearGrip = GetWearGrip(wearGripTable, tireWear);
    if (mean > blowTemperature) Puncture();

    // Counted as a share of the optimum: 180 kPa against 200 with a slope of 0.5 adds 0.05 to the
    // loss.
    const double wrongPressure =
        optimumPressure != 0 ? std::fabs(tirePressure - optimumPressure) * pressureGripSlope / optimumPressure
                             : 0;
    const double tooHot = mean - optimumTemperature;
    const double loss = std::min(1.0, (tooHot < 0 ? coldGripSlope : hotGripSlope) * tooHot + wrongPressure);
    // The loss counts squared, so small errors cost little: 0.4 takes 8 % of the wear grip, and a
    // loss of 1 takes half.
    thermalGrip = (1 - 0.5 * loss * loss) * wearGrip;
}

// The ring hears of the new wear at once; wearGrip follows at the next UpdateHeatAndWear.
void HighDetailWheel::SetWear(double wear) {
    tireWear = wear;
    if (ringTire) ringTire->SetWear(wear);
}

void HighDetailWheel::Puncture() {
    // The factors below multiply values already stored, so a second pass would weaken the same
    // tyre twice. UpdateHeatAndWear relies on this, as it calls again for as long as the tread is
    // too hot.
    if (punctured) return;
    punctured = true;
    constexpr double stiffness = 0.18, damping = 4, grip = 0.7;  // factors of a flat tyre
    springBase *= stiffness;
    tireDamper *= damping;
    latGripDry *= grip, longGripDry *= grip;
    constexpr double mostFlatPressure = 10;  // kPa
    const double pressure = std::min(mostFlatPressure, setPressure * 0.25);
    gasConstant = pressure / referenceTemperature;
    if (!ringTire) return;
    // The ring gets the low pressure and the factors directly, while the wheel's own pressure and
    // spring change at the next UpdatePressure.
    ringTire->Inflate(pressure * 1000, referenceTemperature);
    ringTire->Weaken(stiffness, damping, grip);
}
