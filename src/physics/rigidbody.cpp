// Bodies of the constraint library.
#include "physics/rigidbody.h"

#include <atomic>

#include "physics/freerotation.h"

namespace pTavik {

namespace {

double Inverse(double massOrMoment) { return std::isinf(massOrMoment) ? 0 : 1 / massOrMoment; }
// An infinite mass or moment counts as 0 in sums: its body does not move, so it has no momentum or energy.
double FiniteOrZero(double massOrMoment) { return std::isinf(massOrMoment) ? 0 : massOrMoment; }
Vec3d FiniteOrZero(const Vec3d& v) { return {FiniteOrZero(v.x), FiniteOrZero(v.y), FiniteOrZero(v.z)}; }

// Gives each new body another start for its countdown to the next orthonormalisation. That spreads this work
// over the steps, the same way in every run.
uint32_t NextReortho() {
    static std::atomic<uint32_t> bodies{0};
    return bodies++ * 37;
}

}  // namespace

void pmPointMass::SetMass(double kg) {
    mass = kg;
    inverseMass = Inverse(kg);
}

pmRigidBody::pmRigidBody() : reortho(NextReortho()) {}

void pmRigidBody::Assign(const pmRigidBody& source) {
    *this = source;
    name.clear();
}

void pmRigidBody::SetInertiaKeepMomentum(const Vec3d& principal) {
    inertia = principal;
    inverseInertia = {Inverse(principal.x), Inverse(principal.y), Inverse(principal.z)};
    worldInverseInertia = RotatedDiagonal(orientation, inverseInertia);
    UpdateAngularVelocity();
}

void pmRigidBody::SetInertia(const Vec3d& principal) {
    const Vec3d spin = angularVelocity;
    SetInertiaKeepMomentum(principal);
    angularVelocity = spin;
    UpdateAngularMomentum();
}

void pmRigidBody::UpdateAngularMomentum() {
    angularMomentum = RotatedDiagonalTimes(orientation, FiniteOrZero(inertia), angularVelocity);
}

void pmRigidBody::ReplaceOrientation(const Matrix33d& to) {
    orientation = to;
    worldInverseInertia = RotatedDiagonal(orientation, inverseInertia);
    UpdateAngularVelocity();
}

void pmRigidBody::SetOrientation(const Matrix33d& to) {
    velocity = to * orientation.TransposeTimes(velocity);
    angularMomentum = to * orientation.TransposeTimes(angularMomentum);
    ReplaceOrientation(to);
}

void pmRigidBody::SetPose(const Matrix33d& to, const Vec3d& at) {
    position = at;
    reortho = 0;  // so that the motion does not depend on how many bodies were made before this one
    ReplaceOrientation(to);
}

void pmRigidBody::IntegrateVelocity(double step) {
    if (inverseMass != 0) velocity += force * (step * inverseMass);  // a fixed body's weight would give NaN
    angularMomentum += torque * step;
    force = torque = {};
    UpdateAngularVelocity();
}

void pmRigidBody::Turn(const Vec3d& turn) {
    constexpr uint32_t turnsBetween = 127;  // a power of 2 less 1, since it serves as a mask
    TurnOrientation(orientation, turn);
    if ((--reortho & turnsBetween) == 0) orientation.Orthonormalize();
    worldInverseInertia = RotatedDiagonal(orientation, inverseInertia);
}

void pmRigidBody::IntegratePosition(double step) {
    position += velocity * step;
    Turn(FreeTurn(angularVelocity, angularMomentum, worldInverseInertia, step));
    UpdateAngularVelocity();
}

double pmRigidBody::KineticEnergy() const {
    const Vec3d spin = orientation.TransposeTimes(angularVelocity), moments = FiniteOrZero(inertia);
    return 0.5 * FiniteOrZero(mass) * velocity.LengthSquared() +
           0.5 * (moments.x * spin.x * spin.x + moments.y * spin.y * spin.y + moments.z * spin.z * spin.z);
}

}  // namespace pTavik
