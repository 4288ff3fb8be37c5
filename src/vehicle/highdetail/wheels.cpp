// The wheels' bodies, which turn by themselves and not through the articulated model, their rigid-ring tyres
// and their brakes.
#include "collision/mesh/collisionmesh.h"
#include "game/dynman.h"
#include "physics/rigidbody.h"
#include "tyre/rigidring/rigidringtire.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "world/weather/weathersample.h"

void HighDetailVehicle::SetBodyOrientationAndSpin(pmModelBody& body, const Matrix33d& orientation,
                                                  const Vec3d& spin) {
    body.orientation = orientation;
    body.UpdateWorldInverseInertia();
    body.SetAngularVelocity(spin);
}

void HighDetailVehicle::UpdateWheelBody(HighDetailWheel& wheel) {
    if (wheel.detached) {  // its loose object lies where it went; the model has no use for the bodies
        wheel.wheelBody->position = wheel.wheelBody->velocity = {};
        SetBodyOrientationAndSpin(*wheel.wheelBody, {}, {});
        if (wheel.suspensionBody) wheel.suspensionBody->position = wheel.suspensionBody->velocity = {};
        return;
    }
    const pmModelBody& carrier = *GetCarrier(wheel);
    Matrix33d orientation = carrier.orientation;
    if (wheel.alignmentSet)
        if (const double angle = wheel.currentAngles.Length(); angle > 0)  // about an axis of the carrier
            orientation.RotateAxisAngle(angle, carrier.orientation * (wheel.currentAngles / angle));
    orientation.RotateX(wheel.spinAngle);
    SetBodyOrientationAndSpin(*wheel.wheelBody, orientation,
                              orientation.Column(0) * wheel.spinRate + carrier.angularVelocity);
}

void HighDetailVehicle::UpdateWheelBodies() {
    for (HighDetailWheel& wheel : wheels) UpdateWheelBody(wheel);
}

double HighDetailVehicle::TakeAxleTorque(HighDetailWheel& wheel) {
    const Vec3d axle = wheel.wheelBody->orientation.Column(0);
    const double torque = Dot(axle, wheel.wheelBody->torque);
    wheel.wheelBody->torque -= axle * torque;
    return torque;
}

// --- rigid-ring tyre ------------------------------------------------------------------------------

pTavik::pmRigidBody HighDetailVehicle::MakeRim(const HighDetailWheel& wheel) {
    pTavik::pmRigidBody rim;
    const pmModelBody& body = *wheel.wheelBody;
    rim.SetMass(body.mass);
    rim.SetInertia(body.inertia);
    rim.SetPose(body.orientation, body.position);
    rim.velocity = body.velocity;
    rim.angularVelocity = body.angularVelocity;
    rim.UpdateAngularMomentum();
    return rim;
}

void HighDetailVehicle::ResetRingTire(HighDetailWheel& wheel) {
    const pmModelBody& body = *wheel.wheelBody;
    if (wheel.ringTire)
        wheel.ringTire->ResetState(body.position, body.orientation.GetEuler(), body.velocity,
                                   body.angularVelocity);
}

void HighDetailVehicle::StepRingTire(HighDetailWheel& wheel, bool last, double step) {
    wheel.ringForce = wheel.ringTorque = {};
    if (wheel.detached || !wheel.ringTire) {
        wheel.surface = nullptr;
        wheel.slideSpeed = wheel.gripLimit = wheel.gripUsed = 0;
        return;
    }
    constexpr int stepsPerSearch = 3;
    wheel.ringStepCounter = (wheel.ringStepCounter + 1) % stepsPerSearch;
    pTavik::pmRigidBody rim = MakeRim(wheel);
    wheel.ringTire->Step(&rim, &TrackCollisionMesh, last, step,
                         wheel.ringStepCounter == 0 ? stepsPerSearch * step : 0);
    wheel.ringForce = rim.force;
    wheel.ringTorque = rim.torque;
    if (!last) return;
    const RigidRingTire::Readings readings = wheel.ringTire->GetReadings();
    wheel.surface = readings.surface;
    wheel.gripLimit = readings.gripLimit;
    wheel.slideSpeed = readings.slideSpeed;
    wheel.gripUsed = readings.gripUsed;
    wheel.treadTemperature = readings.treadTemperatures;
    wheel.tireWear = readings.wear;
    wheel.carcassTemperature = readings.gasTemperature;
    wheel.tirePressure = (readings.gasPressure - tyre_physics::airPressure) * 0.001;
}

// --- brake ----------------------------------------------------------------------------------------

void HighDetailVehicle::UpdateSpinInertia(HighDetailWheel& wheel) {
    const double inertia = wheel.discInertiaPerThickness * wheel.discThickness + wheel.baseSpinInertia;
    pmModelBody& body = *wheel.wheelBody;
    body.SetInertia({inertia, body.inertia.y, body.inertia.z});
    wheel.inverseSpinInertia = 1 / inertia;
}

namespace {

// 1 inside the brake's window of temperatures, half beyond its limits.
double BrakeFade(const HighDetailWheel& wheel) {
    const double t = wheel.brakeTemperature;
    const auto fade = [](double x) { return 1 - 0.5 * (3 - 2 * x) * x * x; };
    if (t < wheel.brakeOptimumLow)
        return t < wheel.brakeColdLimit ? 0.5 : fade((t - wheel.brakeOptimumLow) * wheel.brakeColdFadeScale);
    if (t > wheel.brakeHotLimit) return 0.5;
    return t > wheel.brakeOptimumHigh ? fade((t - wheel.brakeOptimumHigh) * wheel.brakeHotFadeScale) : 1;
}

// The driver is told by the vehicle that he drives here.
void ReportBrakeFailure() {
    for (int i = 0; i < dynMan->GetActiveCount(); ++i)
        if (const VehicleSlot* const slot = dynMan->GetSlot(i);
            slot && slot->GetControlMode() == localPhysics)
            return slot->vehicle->SetFailureReason(FailureReason::brakes);
}

}  // namespace

void HighDetailVehicle::UpdateBrake(HighDetailWheel& wheel, double step) {
    const WeatherSample& weather = GetPhysicsWeather();
    const pmModelBody& carrier = *GetCarrier(wheel);
    const double power = std::fabs(wheel.spinRate) * wheel.brakeTorque;
    const double speed = std::max(0.0, -Dot(carrier.velocity, carrier.orientation.Column(2)));
    const double ambient = (weather.GetTrackTemperature() + weather.airTemperature) / 2;
    double heat =
        (ambient - wheel.brakeTemperature) * (wheel.brakeCoolingSpeed * speed + wheel.brakeCoolingBase) +
        wheel.brakeHeating * power;
    if (wheel.discThickness > wheel.discFailureThickness) {
        wheel.discThickness -= std::pow(wheel.brakeTemperature, 3) * wheel.discWearRate * power * step;
        if (wheel.discThickness <= wheel.discFailureThickness) {
            ReportBrakeFailure();
            wheel.discThickness = wheel.brakeTorqueFactor = heat = 0;
        } else {
            heat /= wheel.discThickness;
            wheel.brakeTorqueFactor = BrakeFade(wheel) * wheel.brakeFullFactor;
        }
    } else if (wheel.discFailureThickness > 0) {
        heat /= wheel.discFailureThickness;
    }
    wheel.brakeTemperature += heat * step;
    UpdateSpinInertia(wheel);
}
