// Takes the engine and the drivetrain over into the model.
#include <cfloat>

#include "foundation/random.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "racecontrol/steward.h"
#include "vehicle/enginetorquetable.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "vehicledata/definition/vehicledefinition.h"
#include "world/weather/weathersample.h"

namespace {

// The profile's "Failure Rate".
enum FailureRate { noFailures = 0, normalFailures = 1, timeScaledFailures = 2, scriptedFailures = 3 };

}  // namespace

void HighDetailVehicle::TransferEngine(const GarageSetup& setup, const VehicleDefinition& definition) {
    const EngineDefinition& engine = definition.engine;
    engineBrakingMap = setup.GetValue(GarageSetup::EngineBrakingMap) * 0.09549296585513721;
    speedLimiterFitted = engine.SpeedLimiter;
    speedLimiterOn = limiterReminderShown = false;
    engineRunning = false;
    engineSpeed = engineTorque = 0;
    inverseEngineInertia = 1 / engine.EngineInertia;
    idleThrottle = engine.IdleThrottle;
    idleLow = engine.IdleRPMLogic[0], idleHigh = engine.IdleRPMLogic[1];
    inverseIdleSpan = idleLow < idleHigh ? 1 / (idleHigh - idleLow) : double(FLT_MAX);
    revLimit = setup.GetValue(GarageSetup::RevLimit);
    limiterLow = revLimit - engine.RevLimitLogic / 2;
    limiterHigh = revLimit + engine.RevLimitLogic / 2;
    hardCutTime = engine.RevLimitHardTime;
    hardCutTimer = 0;
    launchEfficiency = engine.LaunchEfficiency;
    launchVariables = engine.LaunchVariables;
    launchLow = engine.LaunchRPMLogic[0], launchHigh = engine.LaunchRPMLogic[1];
    launchState = 0;

    torqueCurve = {};
    clampSpeed = 2 * engine.GetTopCurveSpeed();
    const int count = 2 + int(clampSpeed / HighDetailEngineCurve::spacing);
    for (int i = 0; i < count; ++i) {
        const auto torque = engine.ComputeEngineTorque(i * HighDetailEngineCurve::spacing);
        torqueCurve.points.push_back({torque.closed, torque.full - torque.closed});
    }
    torqueCurve.ramTorque = engine.RamEffects[0];
    torqueCurve.ramPower = engine.RamEffects[1] * HighDetailEngineCurve::spacing;
    ramFuelFactor = engine.RamEffects[2];
    ramWearFactor = engine.RamEffects[3];
    engineConditions.reset();
    if (const auto& conditions = engine.ReferenceConditions;
        conditions[0] > 0 && conditions[1] > 0 && conditions[2] > 0) {
        engineConditions = std::make_unique<EngineTorqueTable>();
        engineConditions->Build(engine, clampSpeed);
    }

    boostRevStep = engine.BoostEffects[0];
    boostFuelFactor = engine.BoostEffects[1];
    boostWearFactor = engine.BoostEffects[2];
    boostTorque = engine.BoostTorque, boostPower = engine.BoostPower;
    boostSetting = setup.general[GarageSetup::EngineBoost];
    boostSetting.choices = std::max(boostSetting.choices, 1);
    boostAvailable = playerFile->onboardBoost;
    boostLevel = -1;
    ApplyBoostLevel(boostSetting.chosen);
    ramPoint = FromAxle({engine.RamCenter[0], engine.RamCenter[1], engine.RamCenter[2]}, false);
    ramDraftMult = engine.RamDraftMult;

    const double ambient = GetPhysicsWeather().airTemperature;
    oilLimit = engine.OptimumOilTemp;
    oilTemperature = waterTemperature = (oilLimit + ambient) / 2;
    oilGauge = 0;
    combustionHeat = engine.CombustionHeat;
    engineSpeedHeat = engine.EngineSpeedHeat;
    oilMinimumCooling = engine.OilMinimumCooling;
    oilWaterHeatTransfer = engine.OilWaterHeatTransfer;
    waterMinimumCooling = engine.WaterMinimumCooling;
    wearSpeed = engine.LifetimeEngineRPM[0];
    wearSpeedScale = engine.LifetimeEngineRPM[1] != 0 ? 1 / engine.LifetimeEngineRPM[1] : 0;
    wearTemperature = engine.LifetimeOilTemp[0];
    wearTemperatureScale = engine.LifetimeOilTemp[1] != 0 ? 1 / engine.LifetimeOilTemp[1] : 0;
    extraWear = 0;
    failureEffects = {};
    engineLife = engine.LifetimeAvg + engine.LifetimeVar * double(NextRandomSigned());
    if (engineLife <= 0) engineLife = engine.LifetimeAvg;
    ScaleLifetimes(playerFile->Current().failureRate);

    onboardStarter = engine.OnboardStarter;
    starterTiming = engine.StarterTiming;
    starterThreshold = starterTiming[2];
    starterTime = 0;
}

// Shorter races wear the parts as a whole one would, when the player wants that.
void HighDetailVehicle::ScaleLifetimes(int failureRate) {
    double brakeWear = 1;
    if (failureRate == noFailures) {
        engineLife = DBL_MAX;
        brakeWear = 0;
    } else if (failureRate == timeScaledFailures || failureRate == scriptedFailures) {
        brakeWear = double(steward->rules.raceTimeScale);
        if (game->IsRaceSession()) engineLife /= brakeWear;
    }
    for (HighDetailWheel& wheel : wheels) wheel.discWearRate *= brakeWear;
}

void HighDetailVehicle::TransferDrivetrain(const GarageSetup& setup, const VehicleDefinition& definition) {
    driveLayout = definition.WheelDrive;
    drivelineSpeed = wheelDriveTorque = gearboxTorque = 0;
    inverseDrivelineInertia = 1 / definition.ClutchInertia;
    clutchTorque = definition.ClutchTorque;
    clutchFriction = definition.ClutchFriction;
    clutchEngageRate = definition.ClutchEngageRate * stepLength;
    clutchEngineSpeeds = definition.ClutchEngineRPM;
    baulkTorque = definition.BaulkTorque;

    forwardGears = std::clamp(definition.ForwardGears, 0, int(gearRatios.size()) - 1);
    for (int gear = 0; gear <= forwardGears; ++gear)
        gearRatios[size_t(gear)] = setup.GetGearRatio(GarageSetup::Reverse + gear);
    finalDrive = setup.GetFinalDriveRatio();
    inverseFinalDrive = finalDrive != 0 ? 1 / finalDrive : 0;
    currentGear = targetGear = shiftDirection = 0;
    shiftTimer = 0;
    lastGearRequest = {};

    const double lowestLimit = setup.general[GarageSetup::RevLimit].min;
    upshiftSpeed = definition.UpshiftAlgorithm[1] > 0
                       ? definition.UpshiftAlgorithm[1] + (revLimit - lowestLimit)
                       : definition.UpshiftAlgorithm[0] * revLimit;
    SetDownshiftSpeeds(definition.DownshiftAlgorithm);

    manualOverride = definition.AllowManualOverride;
    semiAutomatic = definition.SemiAutomatic;
    reverseAllowed = definition.AllowReverseAndNeutral[0];
    neutralAllowed = definition.AllowReverseAndNeutral[1];
    upshiftDelay = definition.UpshiftDelay;
    upshiftClutchTime = -definition.UpshiftClutchTime;
    liftThrottle = std::clamp(definition.UpshiftLiftThrottle, 0.0, 1.0);
    downshiftDelay = definition.DownshiftDelay;
    downshiftClutchTime = -definition.DownshiftClutchTime;
    blipThrottle = std::clamp(definition.DownshiftBlipThrottle, 0.0, 1.0);

    differential.pump = setup.GetValue(GarageSetup::DiffPump) * definition.DiffPumpTorque;
    differential.power = setup.GetValue(GarageSetup::DiffPower);
    differential.coast = setup.GetValue(GarageSetup::DiffCoast);
    differential.preload = setup.GetValue(GarageSetup::DiffPreload);
    differential.rearSplit = setup.GetValue(GarageSetup::RearSplit);
    differential.pumpEffect = definition.Pump4WDEffect;
    differential.powerEffect = definition.Power4WDEffect;
    differential.coastEffect = definition.Coast4WDEffect;
    differential.preloadEffect = definition.Preload4WDEffect;
}

// Below its speed a gear gives way to the one below, so that the engine ends short of the upshift speed:
// further short in the lower gears.
void HighDetailVehicle::SetDownshiftSpeeds(const std::array<double, 3>& algorithm) {
    downshiftSpeeds.fill(idleHigh);
    const double first = gearRatios[1], span = gearRatios[size_t(forwardGears)] - first;
    for (size_t gear = 2; gear <= size_t(forwardGears); ++gear) {
        const double below = gearRatios[gear - 1];
        double share = algorithm[0];
        if (span != 0) share = algorithm[1] + (algorithm[0] - algorithm[1]) * (below - first) / span;
        if (!playerFile->autoDownshiftBySpeed) share = (share + algorithm[2]) / 2;
        if (below != 0)
            downshiftSpeeds[gear] = std::max(idleHigh, gearRatios[gear] / below * upshiftSpeed * share);
    }
}
