// The brakes of the full model's car: pressure and balance, how hard each wheel brakes, and their heat,
// fading and wear, until they fail. The measures of each wheel's own brake are set up in wheels.cpp.
#include <algorithm>
#include <cmath>

#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "physics/modelbody.h"
#include "vehicle/highdetail/chassisparts.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "vehicle/vehicle.h"
#include "vehicledata/definition/vehicledefinition.h"
#include "world/weather/weathersample.h"

void CarBrakes::Setup(const GarageSetup& setup, const VehicleDefinition& definition) {
    pressure = setup.GetValue(GarageSetup::BrakePressure);
    rearHandbrakePressure = setup.GetValue(GarageSetup::HandbrakePress);
    frontHandbrakePressure = setup.GetValue(GarageSetup::HandfrontbrakePress);
    frontHandbrake = rearHandbrake = 0;
    biasSetting = setup.general[GarageSetup::RearBrake];
    rearBias = biasSetting.GetValue();
    onboardBias = definition.OnboardBrakeBias && playerFile->onboardBrakeBias;
    constexpr double leastRelease = 0.001;
    frontHandbrakeRelease = std::max(definition.Handfrontbrake4WDRelease, leastRelease);
    rearHandbrakeRelease = std::max(definition.Handbrake4WDRelease, leastRelease);
}

// --- heat and wear --------------------------------------------------------------------------------

namespace {

// The share of its torque that a brake has at its temperature: 1 inside the best range, half beyond the
// limits.
double BrakeFade(const HighDetailWheel& wheel) {
    const double t = wheel.brakeTemperature;
    const auto fade = [](double x) { return 1 - 0.5 * (3 - 2 * x) * x * x; };
    if (t < wheel.brakeOptimumLow)
        return t < wheel.brakeColdLimit ? 0.5 : fade((t - wheel.brakeOptimumLow) * wheel.brakeColdFadeScale);
    if (t > wheel.brakeHotLimit) return 0.5;
    return t > wheel.brakeOptimumHigh ? fade((t - wheel.brakeOptimumHigh) * wheel.brakeHotFadeScale) : 1;
}

// A wheel does not know its vehicle. The failure is noted for the one vehicle that a player drives on this
// computer.
void ReportBrakeFailure() {
    for (int i = 0; i < dynMan->GetActiveCount(); ++i)
        if (const VehicleSlot* const slot = dynMan->GetSlot(i);
            slot && slot->GetControlMode() == localPhysics)
            return slot->vehicle->SetFailureReason(FailureReason::brakes);
}

}  // namespace

void HighDetailWheel::UpdateSpinInertia() {
    const double inertia = discInertiaPerThickness * discThickness + baseSpinInertia;
    pmModelBody& body = *wheelBody;
    body.SetInertia({inertia, body.inertia.y, body.inertia.z});
    inverseSpinInertia = 1 / inertia;
}

void HighDetailWheel::UpdateBrake(double step) {
    const WeatherSample& weather = GetPhysicsWeather();
    const double power = std::fabs(spinRate) * brakeTorque;
    const double speed = std::max(0.0, -Dot(carrier->velocity, carrier->orientation.Column(2)));
    const double ambient = (weather.GetTrackTemperature() + weather.airTemperature) / 2;
    double heat =
        (ambient - brakeTemperature) * (brakeCoolingSpeed * speed + brakeCoolingBase) + brakeHeating * power;
    if (discThickness > discFailureThickness) {
        discThickness -= std::pow(brakeTemperature, 3) * discWearRate * power * step;
        if (discThickness <= discFailureThickness) {
            ReportBrakeFailure();
            discThickness = brakeTorqueFactor = heat = 0;
        } else {
            heat /= discThickness;
            brakeTorqueFactor = BrakeFade(*this) * brakeFullFactor;
        }
    } else if (discFailureThickness > 0) {  // the disc is broken, perhaps since another driver had the car
        brakeTorqueFactor = 0;
        heat /= discFailureThickness;
    }
    brakeTemperature += heat * step;
    UpdateSpinInertia();
}

void HighDetailVehicle::ApplyBrakes(const StepInput& input) {
    const double front = (1 - brakeSystem.rearBias) * brakeSystem.pressure * brake,
                 rear = brakeSystem.rearBias * brakeSystem.pressure * brake;
    std::array<double, 4> brakes{front, front, rear, rear};
    Stabilise(input, brakes);

    brakeSystem.frontHandbrake = double(input.controls.frontHandbrake);
    brakeSystem.rearHandbrake = double(input.controls.rearHandbrake);
    for (size_t i = 0; i < 4; ++i)
        brakes[i] += i < 2 ? brakeSystem.frontHandbrake * brakeSystem.frontHandbrakePressure
                           : brakeSystem.rearHandbrake * brakeSystem.rearHandbrakePressure;

    LimitBrakeSlip(input, brakes);

    for (size_t i = 0; i < 4; ++i) {
        const bool failed =
            owner && (owner->vehicle->brakeFailed[i & ~size_t(1)] || owner->vehicle->brakeFailed[i | 1]);
        HighDetailWheel& wheel = wheels[i];
        wheel.brakeLimit = (failed ? 0 : brakes[i]) * wheel.brakeTorqueFactor + wheel.frictionTorque;
    }
}
