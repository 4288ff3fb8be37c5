// A prototype car's step, the forces on it, and what it shows of itself.
#include "vehicle/prototype/protovehicle.h"

#include "foundation/tracelog.h"
#include "game/vehicleslot.h"
#include "input/hwinput.h"
#include "vehicle/groundpoint.h"

using pTavik::pmBaseConstraint;
using pTavik::pmRigidBody;

namespace {

// Presses a wheel on the ground: by a spring and a damper straight under its centre, with friction that grows
// with the sliding speed up to 1 m/s.
void PressOnGround(pmRigidBody& wheel) {
    constexpr double radius = 0.325, searchRange = 0.15;  // m
    constexpr double springRate = 200000, damperRate = 1000, friction = 1.75;
    const std::optional<GroundPoint> ground = FindGround(wheel.position, searchRange);
    if (!ground) return;
    const Vec3d lever(0, ground->height - wheel.position.y, 0);
    const double depth = radius + lever.y;
    const Vec3d velocity = wheel.velocity + Cross(wheel.angularVelocity, lever);
    const double rising = Dot(velocity, ground->normal), load = springRate * depth - damperRate * rising;
    if (depth <= 0 || load <= 0) return;
    Vec3d sliding = velocity - ground->normal * rising;
    if (sliding.LengthSquared() > 1) sliding = sliding.Normalized();
    const Vec3d force = (ground->normal - sliding * friction) * load;
    wheel.force += force;
    wheel.torque += Cross(lever, force);
}

void SetFriction(pmBaseConstraint& hinge, double torque) {
    hinge.SetScalarParam(pmBaseConstraint::MinForceOrTorque, -torque);
    hinge.SetScalarParam(pmBaseConstraint::MaxForceOrTorque, torque);
}

void RunEngine(pmBaseConstraint& hinge, double throttle) {
    constexpr double stallTorque = 250, fallOff = 0.1, restingDrag = 5;  // N m, N m s/rad, N m
    pmRigidBody &shaft = *hinge.GetBodyARigid(), &block = *hinge.GetBodyBRigid();
    const Vec3d axis = shaft.LocalToWorldVector(*hinge.GetVectorParam(pmBaseConstraint::LocalAxisA));
    const double spin = std::fabs(Dot(shaft.angularVelocity - block.angularVelocity, axis));
    const Vec3d torque = axis * ((stallTorque - fallOff * spin) * throttle);
    shaft.torque += torque;
    block.torque -= torque;
    SetFriction(hinge, std::sqrt(spin) + restingDrag);
}

// The motor brings the rack to its place within one step, and the joint's limits follow it.
void Steer(pmBaseConstraint& rack, double steering, double step) {
    constexpr double travel = 0.015, limitsFollow = 2;  // m to each side; the value for `AutoError`
    const double place = rack.GetScalarParam(pmBaseConstraint::CurrentError).value_or(0);
    rack.SetScalarParam(pmBaseConstraint::AutoError, limitsFollow);
    rack.SetScalarParam(pmBaseConstraint::Motor, (steering * travel - place) / step);
}

}  // namespace

// --- stepping -------------------------------------------------------------------------------------

void ProtoVehicle::Step(double targetTime, bool) {
    for (uint32_t i = 0; i < subStepCount; ++i) {
        SubStep();
        RecoverFromFlyingApart();
    }
    modelTime = targetTime;
}

void ProtoVehicle::SubStep() {
    ApplyForces();
    for (const auto& body : bodies) body->IntegrateVelocity(subStepLength);
    for (const auto& constraint : constraints) constraint->PrepareRows();
    for (uint32_t pass = 0; pass < parameters.SubsystemIters; ++pass)
        for (const auto& subsystem : subsystems) subsystem->Solve();
    for (uint32_t pass = 0; pass < parameters.MotionIters; ++pass)
        for (const auto& constraint : constraints) constraint->IterateMotion();
    for (const auto& body : bodies) body->IntegratePosition(subStepLength);
    for (uint32_t pass = 0; pass < parameters.LocationIters; ++pass)
        for (const auto& constraint : constraints) constraint->IterateLocation();
}

void ProtoVehicle::ApplyForces() {
    for (const auto& body : bodies) body->force.y += body->mass * parameters.GravityAccel;
    for (const Corner& corner : parts.corners) PressOnGround(*corner.wheel);
    ApplyControls(hwInput->ReadControlsAtTime(modelTime, float(subStepLength)));
}

void ProtoVehicle::ApplyControls(const VehicleControls& controls) {
    constexpr double brakeTorques[] = {1000, 1000, 850, 850};  // N m
    RunEngine(*parts.crankshaft, controls.throttle);
    for (size_t i = 0; i < parts.corners.size(); ++i)
        SetFriction(*parts.corners[i].hinge, brakeTorques[i] * controls.brake);
    Steer(*parts.rack, controls.steering, subStepLength);
}

// The rest of the game must never see a car without a place.
void ProtoVehicle::RecoverFromFlyingApart() {
    constexpr double absurdSpeed = 1000, absurdSpin = 1e5, absurdDistance = 1e6;  // m/s, rad/s, m
    const auto isSound = [](const auto& body) {
        return body->velocity.Length() < absurdSpeed && body->angularVelocity.Length() < absurdSpin &&
               body->position.Length() < absurdDistance;
    };
    if (std::ranges::all_of(bodies, isSound)) return;
    if (!std::exchange(hasFlownApart, true))
        TRACE(1, "The prototype of vehicle %d flies apart and is put back", slot->index);
    staticWorld = pTavik::MakeStaticBody();
    for (size_t i = 0; i < bodies.size(); ++i) *bodies[i] = lastPlaced[i];
    StopMotion();
}

// --- placing --------------------------------------------------------------------------------------

void ProtoVehicle::Place(const Vec3d& position, const Vec3d& angles) {
    Matrix33d orientation;
    orientation.SetEuler(angles);
    const Matrix33d turn = orientation * Transposed(Chassis().orientation);
    const Vec3d from = Chassis().position, to = position - orientation * referenceOffset;
    for (size_t i = 0; i < bodies.size(); ++i) {
        Body& body = *bodies[i];
        body.position = turn * (body.position - from) + to;
        Matrix33d turned = turn * body.orientation;
        turned.Orthonormalize();  // else each placing would triple the chassis' rounding errors
        body.SetOrientation(turned);
        lastPlaced[i] = body;
    }
}

void ProtoVehicle::StopMotion() {
    for (const auto& body : bodies) StopBody(*body);
    for (const auto& constraint : constraints) ClearImpulses(*constraint);
}

// The wheels get no spin of their own: the road turns them.
void ProtoVehicle::SetVelocity(const Vec3d& velocity, const Vec3d& angularVelocity) {
    StopMotion();
    for (const auto& body : bodies) {
        body->velocity = velocity + Cross(angularVelocity, body->position - Chassis().position);
        body->angularVelocity = angularVelocity;
        body->UpdateAngularMomentum();
    }
}

// --- what it shows --------------------------------------------------------------------------------

Vec3d ProtoVehicle::GetReferencePointWorld() const {
    return Chassis().position + Chassis().LocalToWorldVector(referenceOffset);
}

const Vec3d& ProtoVehicle::GetVelocity() const {
    const Body& chassis = Chassis();
    return referenceVelocity =
               chassis.velocity + Cross(chassis.angularVelocity, chassis.LocalToWorldVector(referenceOffset));
}

WheelPose ProtoVehicle::GetWheelPose(int wheel) const {
    const Corner& corner = parts.corners[size_t(wheel) < parts.corners.size() ? size_t(wheel) : 0];
    if (!corner.wheel) return {};
    const Body& chassis = Chassis();
    const Matrix33d toChassis = Transposed(chassis.orientation);
    return {chassis.WorldToLocalPoint(corner.wheel->position) - referenceOffset,
            toChassis * corner.wheel->orientation, toChassis * corner.hub->orientation,
            Dot(corner.wheel->velocity, chassis.orientation.Column(1))};
}
