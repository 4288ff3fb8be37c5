// The rigid-ring tyre on each rim: its step, and its forces on the wheel and the suspension's upright.
#include "collision/mesh/collisionmesh.h"
#include "physics/modelbody.h"
#include "tyre/rigidring/rigidringtire.h"
#include "vehicle/highdetail/highdetailwheel.h"

pTavik::pmRigidBody HighDetailWheel::MakeRim() const {
    pTavik::pmRigidBody rim;
    const pmModelBody& body = *wheelBody;
    rim.SetMass(body.mass);
    rim.SetInertia(body.inertia);
    rim.SetPose(body.orientation, body.position);
    rim.velocity = body.velocity;
    rim.angularVelocity = body.angularVelocity;
    rim.UpdateAngularMomentum();
    return rim;
}

void HighDetailWheel::ResetRing() {
    const pmModelBody& body = *wheelBody;
    if (ringTire)
        ringTire->ResetState(body.position, body.orientation.GetEuler(), body.velocity, body.angularVelocity);
}

void HighDetailWheel::RestoreRing() {
    if (ringTire) ringTire->Restore(tirePressure * 1000, carcassTemperature, tireWear);
    ResetRing();
}

void HighDetailWheel::StepRing(bool last, double step) {
    ringForce = ringTorque = {};
    if (detached || !ringTire) {
        surface = nullptr;
        slideSpeed = gripLimit = gripUsed = 0;
        return;
    }
    constexpr int stepsPerSearch = 3;
    ringStepCounter = (ringStepCounter + 1) % stepsPerSearch;
    pTavik::pmRigidBody rim = MakeRim();
    ringTire->Step(&rim, &TrackCollisionMesh, last, step, ringStepCounter == 0 ? stepsPerSearch * step : 0);
    ringForce = rim.force;
    ringTorque = rim.torque;
    if (!last) return;
    const RigidRingTire::Readings readings = ringTire->GetReadings();
    surface = readings.surface;
    gripLimit = readings.gripLimit;
    slideSpeed = readings.slideSpeed;
    gripUsed = readings.gripUsed;
    treadTemperature = readings.treadTemperatures;
    tireWear = readings.wear;
    if (tireWear <= 0) Puncture();
    carcassTemperature = readings.gasTemperature;
    tirePressure = (readings.gasPressure - tyre_physics::airPressure) * 0.001;

    const Vec3d axle = wheelBody->orientation.Column(0), &velocity = wheelBody->velocity;
    rollingDirection = Cross(axle, readings.normal).Normalized();
    camber = std::asin(std::clamp(Dot(axle, readings.normal), -1.0, 1.0));
    lateralSlideVelocity = readings.lateralSlide, longitudinalSlideVelocity = readings.longitudinalSlide;
    lateralVelocity = Dot(velocity, Cross(readings.normal, rollingDirection));
    longitudinalVelocity = Dot(velocity, rollingDirection);
}
