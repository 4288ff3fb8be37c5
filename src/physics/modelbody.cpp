// State and integration of the articulated model's bodies; their constraint terms are in
// modelbody_assemble.cpp.
#include "physics/modelbody.h"

#include "physics/freerotation.h"

// Keeps and steps a body's motion with the angular momentum as the integrated quantity and the
// angular velocity derived from it. Each change of orientation is followed by
// UpdateWorldInverseInertia, since the inverse inertia in world axes turns with the body.
// StepExplicit must run before StepFromSaved or RestoreSaved, as it alone fills `saved`. The steps
// leave the forces in place.
void pmModelBody::Init(std::string_view bodyName, double bodyMass, const Vec3d& principalInertia) {
    name = bodyName;
    mass = bodyMass;
    inverseMass = 1 / mass;
    SetInertia(principalInertia);
}

void pmModelBody::SetInertia(const Vec3d& principalInertia) {
    inertia = principalInertia;
    inverseInertia = {1 / inertia.x, 1 / inertia.y, 1 / inertia.z};
    UpdateAngularMomentum();
}

void pmModelBody::SetOrientationEuler(const Vec3d& angles) {
    orientation.SetEuler(angles);
    UpdateInertiaAndSpin();
}

void pmModelBody::SetAngularVelocity(const Vec3d& w) {
    angularVelocity = w;
    UpdateAngularMomentum();
}

void pmModelBody::SetOrientationAndSpin(const Matrix33d& to, const Vec3d& w) {
    orientation = to;
    UpdateWorldInverseInertia();
    SetAngularVelocity(w);
}

void pmModelBody::UpdateAngularMomentum() {
    angularMomentum = RotatedDiagonalTimes(orientation, inertia, angularVelocity);
}

void pmModelBody::UpdateWorldInverseInertia() {
    worldInverseInertia = RotatedDiagonal(orientation, inverseInertia);
}

void pmModelBody::UpdateInertiaAndSpin() {
    UpdateWorldInverseInertia();
    angularVelocity = worldInverseInertia * angularMomentum;
}

void pmModelBody::StepExplicit(double step) {
    // The values are matched by position, so they must stand in the order of State's members.
    saved = {position, orientation, velocity, angularMomentum, force, torque};
    // The pose moves with the old velocities: from rest at 10 m/s2, a step of 0.01 s gives 0.1 m/s
    // but no movement yet. StepSemiImplicit would already move 0.001 m.
    position += velocity * step;
    velocity += force * (step * inverseMass);
    TurnOrientation(orientation, angularVelocity * step);
    angularMomentum += torque * step;
    UpdateInertiaAndSpin();
}

void pmModelBody::StepSemiImplicit(double step) {
    velocity += force * (step * inverseMass);
    position += velocity * step;
    angularMomentum += torque * step;
    // The inverse inertia still belongs to the orientation before the turn, which is the one
    // FreeTurn starts from.
    angularVelocity = worldInverseInertia * angularMomentum;
    TurnOrientation(orientation, FreeTurn(angularVelocity, angularMomentum, worldInverseInertia, step));
    UpdateInertiaAndSpin();
}

namespace {

// The factor by which a step should shrink after a force (or torque) changed from `before` to `now`. Changes
// below half the old value, or small for the body's mass (or inertia), are fine.
double StepScale(const Vec3d& before, const Vec3d& now, double massOrInertia) {
    constexpr double negligible = 128;  // m/s2 or rad/s2
    const double change = (now - before).LengthSquared(), size = before.LengthSquared();
    if (change <= 0.25 * size) return 1;
    // A force that grows from 100 to 400 N in the same direction on 1 kg gives 300 / (128 + 100) =
    // 1.32, so the step should shrink to 0.5 / 1.32 = 0.38 of its length. On 10 kg the ratio is
    // 0.22 and the step may stay.
    const double ratio = std::sqrt(change) / (negligible * massOrInertia + std::sqrt(size));
    return ratio > 0.5 ? 0.5 / ratio : 1;
}

}  // namespace

double pmModelBody::StepFromSaved(double step) {
    const double scale =
        std::min(StepScale(saved.force, force, mass),
                 StepScale(saved.torque, torque, std::min({inertia.x, inertia.y, inertia.z})));
    // This needs the velocity as it is on entry, so it must come before the next line replaces it.
    // In the same way the turn must come before UpdateInertiaAndSpin.
    position = saved.position + velocity * step;
    velocity = saved.velocity + force * (step * inverseMass);
    orientation = saved.orientation;
    TurnOrientation(orientation, angularVelocity * step);
    angularMomentum = saved.angularMomentum + torque * step;
    UpdateInertiaAndSpin();
    return scale;
}

void pmModelBody::RestoreSaved() {
    position = saved.position;
    orientation = saved.orientation;
    velocity = saved.velocity;
    angularMomentum = saved.angularMomentum;
    force = saved.force;
    torque = saved.torque;
    UpdateInertiaAndSpin();
}
