#include "physics/contact.h"

namespace pTavik {

bool t_pmContact::BindRigidRigid(pmRigidBody& a, pmRigidBody& b, double seconds) {
    first = &a, second = &b;
    step = seconds;
    return true;
}

void t_pmContact::Prepare() {
    softness = 1 / ((spring * step + damper) * step);
    errorRate = step * spring * softness;
    normalImpulse = 0;
    tangentImpulses = {};
    on = false;
}

double t_pmContact::InverseMass(const Vec3d& direction) const {
    const auto of = [&](const pmRigidBody& body, const Vec3d& arm) {
        const Vec3d angular = Cross(arm, direction);
        return body.inverseMass + Dot(angular, body.worldInverseInertia * angular);
    };
    return of(*first, firstArm) + of(*second, secondArm);
}

Vec3d t_pmContact::GetSlip() const {
    return first->velocity + Cross(first->angularVelocity, firstArm) - second->velocity -
           Cross(second->angularVelocity, secondArm);
}

void t_pmContact::Push(const Vec3d& impulse) {
    const auto push = [](pmRigidBody& body, const Vec3d& arm, const Vec3d& by) {
        const Vec3d turn = Cross(arm, by);
        body.velocity += by * body.inverseMass;
        body.angularVelocity += body.worldInverseInertia * turn;
        body.angularMomentum += turn;
    };
    push(*first, firstArm, impulse);
    push(*second, secondArm, -impulse);
}

void t_pmContact::Update() {
    firstArm = first->orientation * firstPoint;
    secondArm = second->orientation * secondPoint;
    const double depth = Dot(first->position + firstArm - second->position - secondArm, normal);
    const double inverseMass = InverseMass(normal);
    // Correcting the penetration may have left a gap. A contact whose gap would close within this step has to
    // stop the bodies already now.
    const double closing = std::max(Dot(GetSlip(), normal) * step, 0.0);
    on = depth + closing > 0 && inverseMass > 0 && std::isfinite(softness);
    if (!on) return;
    bias = -errorRate * std::min(depth, allowance);
    normalFactor = overRelaxation / (inverseMass + softness);
    const Vec3d slip = GetSlip(), across = slip - normal * Dot(slip, normal);
    constexpr double noSpeed = 1e-9;
    tangents[0] = across.Length() > noSpeed ? across.Normalized() : MakeOrthonormalBasis(normal).p1;
    tangents[1] = Cross(normal, tangents[0]);
    for (size_t i = 0; i < 2; ++i) tangentFactors[i] = overRelaxation / InverseMass(tangents[i]);
}

void t_pmContact::SolveImpulse() {
    if (!on) return;
    const double wanted =
        normalImpulse + normalFactor * (bias - Dot(GetSlip(), normal) - softness * normalImpulse);
    const double pressed = std::min(wanted, 0.0);
    Push(normal * (pressed - normalImpulse));
    normalImpulse = pressed;

    const Vec3d slip = GetSlip();
    std::array<double, 2> held;
    for (size_t i = 0; i < 2; ++i) held[i] = tangentImpulses[i] - tangentFactors[i] * Dot(slip, tangents[i]);
    const double most = friction * normalImpulse, length = std::hypot(held[0], held[1]);
    const double share = length > most ? most / length : 1;
    Vec3d change;
    for (size_t i = 0; i < 2; ++i) {
        held[i] *= share;
        change += tangents[i] * (held[i] - tangentImpulses[i]);
    }
    tangentImpulses = held;
    Push(change);
}

void t_pmContact::CorrectPenetration() {
    firstArm = first->orientation * firstPoint;
    secondArm = second->orientation * secondPoint;
    const double excess = Dot(first->position + firstArm - second->position - secondArm, normal) - allowance;
    const double inverseMass = InverseMass(normal);
    if (excess <= 0 || inverseMass <= 0) return;
    const Vec3d move = normal * (excess / inverseMass);
    first->position -= move * first->inverseMass;
    first->Turn(-(first->worldInverseInertia * Cross(firstArm, move)));
    second->position += move * second->inverseMass;
    second->Turn(second->worldInverseInertia * Cross(secondArm, move));
}

Vec3d t_pmContact::GetImpulse() const {
    return normal * normalImpulse + tangents[0] * tangentImpulses[0] + tangents[1] * tangentImpulses[1];
}

}  // namespace pTavik
