// The simplified model's engine, gearbox, differential and brakes.
#include "foundation/random.h"
#include "racecontrol/steward.h"
#include "sound/vehiclesound.h"
#include "vehicle/simplified/setup.h"
#include "vehicle/vehicle.h"
#include "vehicledata/definition/vehicledefinition.h"

namespace {

template <size_t count>
std::array<float, count> ToFloats(const std::array<double, count>& values) {
    std::array<float, count> result;
    std::copy(values.begin(), values.end(), result.begin());
    return result;
}

}  // namespace

void SimplifiedSetup::SetUpEngine() {
    const EngineDefinition& engine = definition.engine;
    car.rotatingInertia = float(definition.ClutchInertia + engine.EngineInertia);
    car.revLimit = float(setup.GetValue(GarageSetup::RevLimit));
    const auto halfBand = float(engine.RevLimitLogic / 2);
    car.limiter = {car.revLimit - halfBand, car.revLimit + halfBand, float(engine.RevLimitHardTime), 0};
    car.idleSpeed = float(engine.IdleRPMLogic[0] + engine.IdleRPMLogic[1]) / 2;
    car.hasPitLimiter = engine.SpeedLimiter;
    car.starterTiming = ToFloats(engine.StarterTiming);
    car.sound->maxEngineSpeed = car.revLimit * 1.02f;
    car.sound->idleEngineSpeed = float(engine.IdleRPMLogic[0]) * 0.94f;
    car.sound->UpdateEngineScale();

    const GarageParameter& boost = setup.general[GarageSetup::EngineBoost];
    car.boostChoices = std::max(boost.choices, 1);
    constexpr double speedPerSample = 8;  // rad/s
    const double wanted = 1.25 * (car.boostChoices * engine.BoostEffects[0] + car.limiter.upper);
    const double topSpeed = std::fmin(std::fmax(wanted, speedPerSample), EngineDefinition::highestSpeed);
    car.clutchFriction = float(definition.ClutchFriction);
    auto& samples = car.engineCurve.samples;
    samples.resize(size_t(std::lrint(topSpeed / speedPerSample + 2)));
    for (size_t k = 0; k < samples.size(); ++k) {
        const auto [closed, full] = engine.ComputeEngineTorque(double(k) * speedPerSample);
        samples[k] = {float(closed) - car.clutchFriction, float(full - closed)};
        if (full > peakTorque) peakTorque = float(full), closedAtPeak = float(closed);
    }
    if (std::ranges::min(engine.ReferenceConditions) > 0) {
        car.engineTable = std::make_unique<EngineTorqueTable>();
        car.engineTable->Build(engine, topSpeed);
    }

    car.boostEffects = ToFloats(engine.BoostEffects);
    car.boostTorque = float(engine.BoostTorque), car.boostPower = float(engine.BoostPower);
    if (boost.chosen != -1) car.SetBoostLevel(boost.chosen);
    car.ramDraftScale = float(engine.RamDraftMult);
    car.engineCurve.boostTorque = float(engine.RamEffects[0]);
    car.engineCurve.boostPower = float(engine.RamEffects[1]);
}

void SimplifiedSetup::SetUpGearbox() {
    car.driveLayout = definition.WheelDrive;
    car.rearSplit = float(setup.GetValue(GarageSetup::RearSplit)) / 2;
    car.frontSplit = 0.5f - car.rearSplit;
    const int gears = car.forwardGears = std::clamp(definition.ForwardGears, 1, Vehicle::mostGears);
    for (int gear = 0; gear <= gears; ++gear)
        car.gearRatios[size_t(gear)] = float(setup.GetGearRatio(GarageSetup::Reverse + gear));
    car.finalDrive = float(setup.GetFinalDriveRatio());
    car.topWheelSpeed = car.revLimit / car.GetRatio(gears);

    // No two cars of a kind get away quite alike.
    const auto [low, high] = definition.engine.LaunchRPMLogic;
    car.launchSpeed =
        std::min(std::max(float(low + NextRandomUnit() * (high - low)), car.idleSpeed), car.revLimit);
    const double engageRate =
        definition.AIClutchEngageRate > 0 ? definition.AIClutchEngageRate : definition.ClutchEngageRate;
    car.clutchRate = float(definition.ClutchTorque * engageRate) / std::max(0.001f, peakTorque) *
                     (1 + NextRandomSigned() / 3);
    car.upshiftTime = float(definition.UpshiftDelay + definition.UpshiftClutchTime / 2);
    car.downshiftTime = float(definition.DownshiftDelay + definition.DownshiftClutchTime / 2);

    const auto [share, atLowestLimit] = definition.UpshiftAlgorithm;
    car.upshiftSpeed =
        float(atLowestLimit > 0 ? car.revLimit - setup.general[GarageSetup::RevLimit].min + atLowestLimit
                                : car.revLimit * share);
    const float lowest = car.idleSpeed * 1.03f;
    car.downshiftSpeeds.fill(lowest);
    const auto [inHighGears, inLowGears, onOvals] = definition.DownshiftAlgorithm;
    const float spread = car.GetRatio(gears - 1) - car.GetRatio(1);
    for (int gear = 2; gear <= gears; ++gear) {
        const float height = spread != 0 ? (car.GetRatio(gear - 1) - car.GetRatio(1)) / spread : 1;
        double point = inLowGears + (inHighGears - inLowGears) * height;
        if (!steward->rules.roadCourse) point = (point + onOvals) / 2;
        car.downshiftSpeeds[size_t(gear)] =
            std::max(lowest, float(point) * car.GetRatio(gear) / car.GetRatio(gear - 1) * car.upshiftSpeed);
    }
}

void SimplifiedSetup::SetUpDifferential() {
    const double always = setup.GetValue(GarageSetup::DiffPreload) +
                          setup.GetValue(GarageSetup::DiffPump) * definition.DiffPumpTorque * 2.5;
    // Reckons as if the car were under power for three quarters of the time.
    const double perRatio = 0.75 * setup.GetValue(GarageSetup::DiffPower) * peakTorque / 2 -
                            0.25 * setup.GetValue(GarageSetup::DiffCoast) * closedAtPeak / 2;
    const float wheelInertia = car.MeanOfDriven([&](size_t i) { return car.wheels[i].inertia; });
    const float driven = car.CountDrivenWheels();
    for (size_t i = 0; i < car.differentials.size(); ++i) {
        const float ratio = std::fabs(car.GetRatio(int32_t(i) - 1));
        car.differentials[i] = {std::max(float(perRatio * ratio + always) / driven, 0.f),
                                ratio * ratio * car.rotatingInertia / driven + wheelInertia};
    }
}

void SimplifiedSetup::SetUpBrakes() {
    const auto rearBias = float(setup.GetValue(GarageSetup::RearBrake));
    for (const size_t left : {0, 2}) {
        const WheelDefinition &a = definition.wheels[left], &b = definition.wheels[left + 1];
        SimplifiedAxles::Brake& brake = left == 0 ? car.frontBrake : car.rearBrake;
        brake.bias = left == 0 ? 1 - rearBias : rearBias;
        const bool ownForAI = a.BrakeTorqueAI > 0 && b.BrakeTorqueAI > 0;
        const double torque = ownForAI ? a.BrakeTorqueAI + b.BrakeTorqueAI : a.BrakeTorque + b.BrakeTorque;
        brake.torque = std::max(float(torque / 2) * brake.bias, 0.f);
        brake.friction = std::max(float(a.FrictionTorque + b.FrictionTorque) / 2, 0.f);
        constexpr double heatShare = 0.53;  // share of the sum of both wheels' values that the axle gets
        const double duct =
            setup.GetValue(GarageSetup::BrakeDuct) * (a.BrakeDuctCooling + b.BrakeDuctCooling);
        brake.heating = float(heatShare * (a.BrakeHeating + b.BrakeHeating));
        brake.coolingBase = float(heatShare * (a.BrakeCooling[0] + b.BrakeCooling[0]));
        brake.coolingSpeed = float(heatShare * (duct + a.BrakeCooling[1] + b.BrakeCooling[1]));
        car.wheels[left].inverseBrakeTorque = car.wheels[left + 1].inverseBrakeTorque =
            brake.torque != 0 ? 1 / brake.torque : 0;
    }
}
