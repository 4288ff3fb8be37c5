// A wheel's body, which turns by itself and not through the articulated model.
#include "foundation/random.h"
#include "foundation/units.h"
#include "physics/modelbody.h"
#include "vehicle/highdetail/highdetailwheel.h"
#include "vehicledata/definition/vehicledefinition.h"
#include "world/weather/weathersample.h"

namespace {

double SignedInverse(double value) { return value != 0 ? 1 / value : 0; }
// The factor that makes 0 to 1 of the way between two temperatures. It is 0 when `to` lies on the wrong side
// of `from`.
double FadeScale(double from, double to, bool upwards) {
    const double way = to - from;
    return (upwards ? way > 0 : way < 0) ? 1 / way : 0;
}

}  // namespace

void HighDetailWheel::Setup(const GarageSetup& setup, const VehicleDefinition& definition) {
    const WheelDefinition& section = definition.wheels[size_t(wheelIndex)];
    const auto value = [&](GarageSetup::OfWheel k) { return setup.GetValue(wheelIndex, k); };
    spinAngle = spinRate = 0;
    anchorTime = noAnchor;
    surface = nullptr;
    punctured = false;
    pickup = 0;

    // With `AdjustSuspRates` the rates and travels of the file are those at the wheel, else those of the
    // spring itself.
    const double factor = definition.AdjustSuspRates ? 1 / motionRatio : 1;
    SpringSettings settings;
    settings.rate = value(GarageSetup::Spring) * section.SpringMult;
    settings.packer = value(GarageSetup::Packer);
    settings.slowBump = value(GarageSetup::SlowBump) * section.DamperMult;
    settings.fastBump = value(GarageSetup::FastBump) * section.DamperMult;
    settings.slowRebound = value(GarageSetup::SlowRebound) * section.DamperMult;
    settings.fastRebound = value(GarageSetup::FastRebound) * section.DamperMult;
    settings.rideHeight = value(GarageSetup::RideHeight);
    settings.offset = section.staticDeflection;
    spring.Setup(factor, settings, section);
    springRateBase = spring.linearRate;
    springRubberFactor = factor * section.SpringMult;
    const auto& chosen = setup.wheels[size_t(wheelIndex)];
    SetSpringRubber(chosen[GarageSetup::SpringRubber].chosen != 0 ? value(GarageSetup::SpringRubber) : 0);

    frictionTorque = section.FrictionTorque;
    brakeTorqueFactor = brakeFullFactor = section.BrakeTorque;
    brakeOptimumLow = section.brakeOptimumLow + celsiusZero;
    brakeOptimumHigh = section.brakeOptimumHigh + celsiusZero;
    const auto given = [](double temperature) { return temperature > -1e18; };
    brakeColdLimit =
        given(section.brakeCold) ? section.brakeCold + celsiusZero : brakeOptimumLow - section.BrakeFadeRange;
    brakeHotLimit =
        given(section.brakeHot) ? section.brakeHot + celsiusZero : brakeOptimumHigh + section.BrakeFadeRange;
    brakeColdFadeScale = FadeScale(brakeOptimumLow, brakeColdLimit, false);
    brakeHotFadeScale = FadeScale(brakeOptimumHigh, brakeHotLimit, true);
    brakeTemperature = section.BrakeTorque != 0 ? GetPhysicsWeather().airTemperature : -1;
    brakeGlowStart = section.BrakeGlow[0] + celsiusZero;
    brakeGlowScale = SignedInverse(section.BrakeGlow[1] - section.BrakeGlow[0]);

    const double newDisc = chosen[GarageSetup::BrakeDisc].GetMaximum();
    brakeHeating = section.BrakeHeating * newDisc;
    brakeCoolingBase = section.BrakeCooling[0] * newDisc;
    brakeCoolingSpeed =
        (setup.GetValue(GarageSetup::BrakeDuct) * section.BrakeDuctCooling + section.BrakeCooling[1]) *
        newDisc;
    discThickness = value(GarageSetup::BrakeDisc);
    discWearRate = section.BrakeWearRate / std::pow((brakeOptimumLow + brakeOptimumHigh) / 2, 3);
    const double failure = section.BrakeFailure[0] + section.BrakeFailure[1] * double(RandomNormal());
    discFailureThickness = std::max(0.01 * discThickness, std::min(0.99 * discThickness, failure));
    baseSpinInertia = section.SpinInertia;
    discInertiaPerThickness = section.BrakeDiscInertia;
    UpdateSpinInertia();
    setPressure = tirePressure = value(GarageSetup::Pressure);
}

void HighDetailWheel::UpdateBody() {
    if (detached) {  // the lost wheel is a loose object now
        wheelBody->position = wheelBody->velocity = {};
        wheelBody->SetOrientationAndSpin({}, {});
        if (suspensionBody) suspensionBody->position = suspensionBody->velocity = {};
        return;
    }
    Matrix33d orientation = carrier->orientation;
    if (alignmentSet)
        if (const double angle = currentAngles.Length(); angle > 0)  // about an axis of the carrier
            orientation.RotateAxisAngle(angle, carrier->orientation * (currentAngles / angle));
    orientation.RotateX(spinAngle);
    wheelBody->SetOrientationAndSpin(orientation,
                                     orientation.Column(0) * spinRate + carrier->angularVelocity);
}

void HighDetailWheel::AlignUpright(const pmModelBody& chassis) {
    Matrix33d orientation = chassis.orientation;
    if (const double angle = alignment.Length(); angle > 0)
        orientation.RotateAxisAngle(angle, chassis.orientation * (alignment / angle));
    suspensionBody->SetOrientationAndSpin(orientation, chassis.angularVelocity);
}

double HighDetailWheel::TakeAxleTorque() {
    const Vec3d axle = wheelBody->orientation.Column(0);
    const double torque = Dot(axle, wheelBody->torque);
    wheelBody->torque -= axle * torque;
    return torque;
}
