// Takes the vehicle definition and the garage setup over into the model: wheels, brakes, floor, fuel and
// driver aids. Engine and drivetrain are in transfer_drive.cpp, the aerodynamics in
// transfer_aero.cpp. Afterwards the model needs neither any more.
#include "foundation/keyvalue.h"
#include "foundation/random.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/rules/rules.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "vehicledata/definition/vehicledefinition.h"
#include "world/specialfx.h"
#include "world/weather/weathersample.h"

namespace {

// A divisor of 0 gives 0 instead of infinity, so equal glow limits or a nominal steering torque of
// 0 turn the factor off and let no infinite value into the model.
double Inverse(double value) { return value != 0 ? 1 / value : 0; }
// Maps the way from one temperature to another onto 0 to 1; 0 when it leads the wrong way.
double FadeScale(double from, double to, bool upwards) {
    const double way = to - from;
    // The sign of the way is kept, so a difference measured from the start times this scale is
    // positive on the way to the limit. From 600 down to 400 the scale is -0.005, and at 500 the
    // product is (500 - 600) * -0.005 = 0.5. Equal temperatures also give 0.
    return (upwards ? way > 0 : way < 0) ? 1 / way : 0;
}

}  // namespace

// Each wheel's motionRatio and the height of the centre of gravity must stand before this is
// called, as the steps read them and do not set them. The wheels come first, because the tires are
// set up from wheels already brought to their starting state. The fuel step may overwrite the tire
// wear, so it has to stay behind the SetupTire loop.
void HighDetailVehicle::TransferDefinition(const GarageSetup& setup, const VehicleDefinition& definition) {
    for (int i = 0; i < 4; ++i) TransferWheel(i, setup, definition);
    // A missing brand is only traced; the transfer goes on.
    if (!tireBrand)
        TRACE(1, "*.hdv file references unknown tire compound \"%s\"", definition.TireBrand.c_str());
    for (int i = 0; i < 4; ++i) SetupTire(i);
    TransferAntiSway(setup, definition);
    TransferThirdSprings(setup, definition);
    TransferBrakesAndSteering(setup, definition);
    TransferUndertray(setup, definition);
    TransferAids(definition);
    TransferFuel(setup, definition);
    TransferAero(setup, definition);
    TransferEngine(setup, definition);
    TransferDrivetrain(setup, definition);
    ClearCollisionForce();
}

void HighDetailVehicle::TransferWheel(int i, const GarageSetup& setup, const VehicleDefinition& definition) {
    const WheelDefinition& section = definition.wheels[size_t(i)];
    const auto value = [&](GarageSetup::OfWheel k) { return setup.GetValue(i, k); };
    HighDetailWheel& wheel = At(i);
    // The wheel's running state is reset first, so nothing of an earlier run survives a new
    // transfer.
    wheel.spinAngle = wheel.spinRate = 0;
    wheel.anchorTime = HighDetailWheel::noAnchor;
    wheel.surface = nullptr;
    wheel.punctured = false;
    wheel.pickup = 0;

    // Rates and travels of the file belong to the wheel, or to the spring itself.
    const double factor = definition.AdjustSuspRates ? 1 / wheel.motionRatio : 1;
    SpringSettings spring;
    spring.rate = value(GarageSetup::Spring) * section.SpringMult;
    spring.packer = value(GarageSetup::Packer);
    spring.slowBump = value(GarageSetup::SlowBump) * section.DamperMult;
    spring.fastBump = value(GarageSetup::FastBump) * section.DamperMult;
    spring.slowRebound = value(GarageSetup::SlowRebound) * section.DamperMult;
    spring.fastRebound = value(GarageSetup::FastRebound) * section.DamperMult;
    spring.rideHeight = value(GarageSetup::RideHeight);
    spring.offset = section.staticDeflection;
    // With AdjustSuspRates the factor is the inverse of the motion ratio, so a ratio of 0.8 passes
    // 1.25, otherwise 1. The ratio must not be 0.
    wheel.spring.Setup(factor, spring, section);
    // The rate without rubber is kept apart, so that a later change of the rubber starts from it
    // and not from a rate that already contains one. It has to be read after Setup and before
    // SetWheelSetupValue below.
    wheel.springRateBase = wheel.spring.linearRate;
    wheel.springRubberFactor = factor * section.SpringMult;
    // Choice 0 means no rubber. It counts as 0 whatever value the setting would return for it.
    const bool hasRubber = setup.wheels[size_t(i)][GarageSetup::SpringRubber].chosen != 0;
    SetWheelSetupValue(i, GarageSetup::SpringRubber, hasRubber ? value(GarageSetup::SpringRubber) : 0);

    wheel.frictionTorque = section.FrictionTorque;
    wheel.brakeTorqueFactor = wheel.brakeFullFactor = section.BrakeTorque;
    // The file gives brake temperatures in Celsius, while the model keeps them shifted by
    // celsiusZero. Differences such as BrakeFadeRange need no shift.
    wheel.brakeOptimumLow = section.brakeOptimumLow + celsiusZero;
    wheel.brakeOptimumHigh = section.brakeOptimumHigh + celsiusZero;
    // A value at or below -1e18 marks a limit the file did not give. The limit then follows from
    // the optimum and the fade range: an optimum from 300 to 500 with a range of 200 fades out at
    // 100 and at 700.
    const auto given = [](double temperature) { return temperature > -1e18; };
    wheel.brakeColdLimit = given(section.brakeCold) ? section.brakeCold + celsiusZero
                                                    : wheel.brakeOptimumLow - section.BrakeFadeRange;
    wheel.brakeHotLimit = given(section.brakeHot) ? section.brakeHot + celsiusZero
                                                  : wheel.brakeOptimumHigh + section.BrakeFadeRange;
    // A cold limit that is not below the optimum, or a hot one that is not above it, gives scale 0
    // and so no fading on that side.
    wheel.brakeColdFadeScale = FadeScale(wheel.brakeOptimumLow, wheel.brakeColdLimit, false);
    wheel.brakeHotFadeScale = FadeScale(wheel.brakeOptimumHigh, wheel.brakeHotLimit, true);
    // A wheel whose brake has no torque gets -1 in place of a temperature.
    wheel.brakeTemperature = section.BrakeTorque != 0 ? GetPhysicsWeather().airTemperature : -1;
    wheel.brakeGlowStart = section.BrakeGlow[0] + celsiusZero;
    // For a glow from 500 to 700 the scale is 0.005 per degree, which reaches 1 at the upper end.
    wheel.brakeGlowScale = Inverse(section.BrakeGlow[1] - section.BrakeGlow[0]);

    // Heating and cooling are scaled by the greatest thickness the setup allows, not by the chosen
    // one, so choosing a thinner disc leaves these three values unchanged.
    const double newDisc = setup.wheels[size_t(i)][GarageSetup::BrakeDisc].GetMaximum();
    wheel.brakeHeating = section.BrakeHeating * newDisc;
    wheel.brakeCoolingBase = section.BrakeCooling[0] * newDisc;
    // The duct adds to the cooling that depends on speed, not to the base. With duct 2, duct
    // cooling 0.1 and a second cooling value of 0.3 the sum is 0.5, before the disc factor.
    wheel.brakeCoolingSpeed =
        (setup.GetValue(GarageSetup::BrakeDuct) * section.BrakeDuctCooling + section.BrakeCooling[1]) *
        newDisc;
    wheel.discThickness = value(GarageSetup::BrakeDisc);
    // Dividing by the cube of the mean optimum makes the rate times the cube of a temperature
    // equal BrakeWearRate exactly at that mean. Both optimum values must already be shifted by
    // celsiusZero here.
    wheel.discWearRate =
        section.BrakeWearRate / std::pow((wheel.brakeOptimumLow + wheel.brakeOptimumHigh) / 2, 3);
    // Each wheel draws its own failure thickness: the first value is the mean, the second the
    // spread.
    const double failure = section.BrakeFailure[0] + section.BrakeFailure[1] * double(RandomNormal());
    // The draw is held between 1 and 99 percent of the fitted disc, so a disc of positive
    // thickness neither starts out failed nor gets a limit of 0 or less. A disc of 30 mm fails
    // somewhere from 0.3 to 29.7 mm.
    wheel.discFailureThickness =
        std::max(0.01 * wheel.discThickness, std::min(0.99 * wheel.discThickness, failure));
    wheel.baseSpinInertia = section.SpinInertia;
    wheel.discInertiaPerThickness = section.BrakeDiscInertia;
    UpdateSpinInertia(wheel);
    wheel.setPressure = wheel.tirePressure = value(GarageSetup::Pressure);
}

// Applies one wheel setting to the running model; kinds other than pressure and spring rubber are
// ignored. The rubber rate is computed afresh from the base, so repeated calls do not add up: base
// 100000, factor 2 and rubber 5000 give 110000 each time. TransferWheel must have stored base and
// factor before.
void HighDetailVehicle::SetWheelSetupValue(int wheel, int kind, double value) {
    if (kind == GarageSetup::Pressure)
        SetTirePressure(At(wheel), value);
    else if (kind == GarageSetup::SpringRubber)
        At(wheel).spring.linearRate = At(wheel).springRateBase + At(wheel).springRubberFactor * value;
}

// Works the rate out again from the current setting, so it has to be called after a change to the
// setting or to a field it reads. Detaching is tested first, because a setting of 0 would
// otherwise still leave the base rate. For a bar that is not spring based, base 0, factor 0.5,
// power 2 and setting 20 give 200, times the motion factor.
void AntiSwayBar::UpdateRate() {
    const double value = setting.GetValue();
    if (zeroDetaches && value == 0)
        rate = 0;
    else if (springBased)
        rate = motionFactor * (base + value);
    else
        rate = motionFactor * (base + rateFactor * std::pow(value, ratePower));
}

void HighDetailVehicle::TransferAntiSway(const GarageSetup& setup, const VehicleDefinition& definition) {
    for (int axle = 0; axle < 2; ++axle) {
        const AntiSwayDefinition& from = axle == 0 ? definition.frontAntiSway : definition.rearAntiSway;
        AntiSwayBar& bar = antiSway[size_t(axle)];
        bar.springBased = from.springBased;
        bar.zeroDetaches = from.allowNone;
        bar.onboard = from.onboard;
        bar.base = from.base;
        bar.rateFactor = from.rate[0], bar.ratePower = from.rate[1];
        bar.setting = setup.general[axle == 0 ? GarageSetup::FrontAntiSway : GarageSetup::RearAntiSway];
        // The factor is the mean of both wheels' inverse ratios, not the inverse of their mean:
        // ratios of 0.8 and 0.5 give 0.625 + 1 = 1.625.
        bar.motionFactor = definition.AdjustSuspRates
                               ? 0.5 / At(2 * axle).motionRatio + 0.5 / At(2 * axle + 1).motionRatio
                               : 1;
        // This comes last, as it reads the fields filled above.
        bar.UpdateRate();
    }
}

void HighDetailVehicle::TransferThirdSprings(const GarageSetup& setup, const VehicleDefinition& definition) {
    // Cleared first, then set as soon as one axle's Setup reports a spring, so one axle is enough.
    hasThirdSprings = false;
    for (int axle = 0; axle < 2; ++axle) {
        // The settings of both axles stand in the same order.
        const int first = axle == 0 ? GarageSetup::Front3rdPacker : GarageSetup::Rear3rdPacker;
        // The caller names the front setting, and its distance from the front packer is added to
        // the first setting of the axle. Inserting a setting for one axle alone would silently
        // shift the values read for the rear.
        const auto value = [&](GarageSetup::General ofFront) {
            return setup.GetValue(GarageSetup::General(first + ofFront - GarageSetup::Front3rdPacker));
        };
        SpringSettings spring;
        spring.packer = value(GarageSetup::Front3rdPacker);
        spring.rate = value(GarageSetup::Front3rdSpring);
        spring.slowBump = value(GarageSetup::Front3rdSlowBump);
        spring.fastBump = value(GarageSetup::Front3rdFastBump);
        spring.slowRebound = value(GarageSetup::Front3rdSlowRebound);
        spring.fastRebound = value(GarageSetup::Front3rdFastRebound);
        for (int wheel : {2 * axle, 2 * axle + 1}) {  // it feels the mean of its wheels
            // The halves are added up, which counts on both fields starting at 0. Ride heights of
            // 0.04 and 0.06 give 0.05.
            spring.rideHeight += setup.GetValue(wheel, GarageSetup::RideHeight) / 2;
            spring.offset += definition.wheels[size_t(wheel)].staticDeflection / 2;
        }
        // The factor stays 1 here even with AdjustSuspRates, unlike at the wheels.
        if (thirdSprings[size_t(axle)].Setup(1, spring, axle == 0 ? definition.front3rd : definition.rear3rd))
            hasThirdSprings = true;
    }
}

void HighDetailVehicle::TransferBrakesAndSteering(const GarageSetup& setup,
                                                  const VehicleDefinition& definition) {
    brakePressure = setup.GetValue(GarageSetup::BrakePressure);
    rearHandbrakePressure = setup.GetValue(GarageSetup::HandbrakePress);
    frontHandbrakePressure = setup.GetValue(GarageSetup::HandfrontbrakePress);
    frontHandbrake = rearHandbrake = 0;
    brakeBiasSetting = setup.general[GarageSetup::RearBrake];
    rearBrakeBias = brakeBiasSetting.GetValue();
    // Both the vehicle and the player's settings must allow the adjustment.
    onboardBrakeBias = definition.OnboardBrakeBias && playerFile->onboardBrakeBias;
    constexpr double leastRelease = 0.001;
    // The lower bound keeps both release values above 0, even if the file gives 0 or a negative
    // number.
    frontHandbrakeRelease = std::max(definition.Handfrontbrake4WDRelease, leastRelease);
    rearHandbrakeRelease = std::max(definition.Handbrake4WDRelease, leastRelease);
    steeringScale = Inverse(definition.NominalMaxSteeringTorque);
}

void HighDetailVehicle::TransferUndertray(const GarageSetup& setup, const VehicleDefinition& definition) {
    const Vec3d front = AxleCentre(true), rear = AxleCentre(false);
    double meanHeight = 0;
    for (int i = 0; i < 4; ++i) meanHeight += setup.GetValue(i, GarageSetup::RideHeight) / 4;
    for (int k = 0; k < undertrayCount; ++k) {
        UndertrayPoint& point = undertray[size_t(k)];
        point = {};
        // Points that were given one by one count from the middle of the car.
        Vec3d origin = (front + rear) * 0.5;
        // Corner points count from their axle, 0 and 1 from the front and 2 and 3 from the rear.
        // Later points count from the middle in either case.
        if (definition.cornerUndertray && k < 4) origin = k < 2 ? front : rear;
        // The height of the axle centres is dropped, so the points' heights count from a level
        // cgHeight below the model's origin.
        origin.y = -cgHeight;
        point.place = definition.undertray[size_t(k)] + origin;
        // The first four points take the ride height of the wheel with the same index, even when
        // they are not corner points; the others take the mean of all four.
        point.height = point.restHeight = k < 4 ? setup.GetValue(k, GarageSetup::RideHeight) : meanHeight;
    }
    // The signs are forced, so the file may give either sign: stiffness and damping end up
    // negative or 0, friction positive or 0.
    undertrayStiffness = -std::fabs(definition.UndertrayParams[0]);
    undertrayDamping = -std::fabs(definition.UndertrayParams[1]);
    undertrayFriction = std::fabs(definition.UndertrayParams[2]);
    anchored = false;
}

void HighDetailVehicle::TransferAids(const VehicleDefinition& definition) {
    const auto level = [](double value) { return std::clamp(value, 0.0, 1.0); };
    const auto& tractionControl = definition.TractionControlLevel;
    aidTuning.autoUpshiftGrip = definition.AutoUpshiftGripThresh;
    aidTuning.autoDownshiftGrip = definition.AutoDownshiftGripThresh;
    aidTuning.tractionControlGrip = definition.TractionControlGrip;
    // The middle level is the mean of the raw values and is limited only afterwards. Values of 0.4
    // and 1.2 give 0.4, 0.8 and 1, whereas limiting first would give 0.7 in the middle.
    aidTuning.tractionControlLevels = {level(tractionControl[0]),
                                       level((tractionControl[0] + tractionControl[1]) / 2),
                                       level(tractionControl[1])};
    aidTuning.absOnFourWheels = definition.ABS4Wheel;
    aidTuning.absGrip = definition.ABSGrip;
    aidTuning.absLevels = {level(definition.ABSLevel[0]), level(definition.ABSLevel[1])};
    constexpr double mostPenalty = 0.1;  // of the car's mass
    for (size_t aid = 0; aid < aidTuning.penalties.size(); ++aid)
        for (size_t k = 0; k < 4; ++k)
            aidTuning.penalties[aid][k] =
                std::clamp(definition.aidPenalties.levels[aid][k], 0.0, mostPenalty) * definition.Mass;
}

void HighDetailVehicle::TransferFuel(const GarageSetup& setup, const VehicleDefinition& definition) {
    const double capacity = setup.general[GarageSetup::Fuel].GetMaximum();
    fuel = setup.GetValue(GarageSetup::Fuel);
    fuelConsumption = definition.engine.FuelConsumption;
    // The step length is already included, so this scale applies to one physics step.
    fuelConsumptionScale = double(specialFX->playerFuelMult) *
                           playerFile->Current().fuelConsumptionMultiplier.current * stepLength;
    fuelDensity = definition.engine.FuelDensity;
    fuelTankPoint = FromAxle(definition.FuelTankPos, false);
    fuelTankSpring = definition.FuelTankMotion[0];
    fuelTankDamping = definition.FuelTankMotion[1] * 2;
    // This may replace the fuel amount, so it must run before the tank's mass is computed from it.
    ApplyParcFerme(capacity);
    // A car without a separate tank body still has its fuel values set.
    if (!fuelTank) return;
    constexpr double emptyTankMass = 0.5;  // kg
    // The added mass keeps the inverse finite when the tank is empty. Fuel 40 at density 0.75
    // gives 30.5 kg. Mass and inverse must be changed together.
    fuelTank->mass = fuelDensity * fuel + emptyTankMass;
    fuelTank->inverseMass = 1 / fuelTank->mass;
    fuelTank->SetOrientationEuler({});
    fuelTank->SetAngularVelocity({});
}

// In a network race the car may have to start as it left qualifying.
void HighDetailVehicle::ApplyParcFerme(double fuelCapacity) {
    const auto received = netComm->GetReceivedParcFermeSetup();
    if (!received) return;
    // The received fuel is a fraction of the capacity, so 0.25 of 80 gives 20. Without the rule
    // the garage's amount stays.
    if (GetRuleFloat("ParcFermeFuel", 0) > 0) fuel = fuelCapacity * received->fuel;
    const int places = GetRuleInt("ParcFermeTires", 0), session = game->GetSession();
    const bool qualifying = session >= 5 && session <= 8;
    // In sessions 5 to 8 the received wear applies whatever the grid place; in a race it needs an
    // owner on one of the first places. With 10 places, grid number 10 starts on its worn tires
    // and number 11 does not. A rule value of 0, also the default, turns this off.
    if (places > 0 && (qualifying || (game->IsRaceSession() && owner && owner->gridNumber <= places)))
        for (int i = 0; i < 4; ++i) At(i).tireWear = received->tireWear[size_t(i)];
}
