// The fuel's weight in the car: it hangs on a spring, and grows less.
#include <cmath>

#include "vehicle/highdetail/chassisparts.h"

double FuelTank::FindMass() const {
    constexpr double emptyTank = 0.5;  // kg
    return density * fuel + emptyTank;
}

void FuelTank::SetMass(double mass) {
    body->mass = mass;
    body->inverseMass = 1 / mass;
}

void FuelTank::AddForces(pmModelBody& chassis) {
    if (!body) return;
    const double stiffness = spring * body->mass;
    const double damper = std::sqrt(stiffness * body->mass) * damping;
    const Vec3d offset = chassis.orientation * place;
    const Vec3d force = (chassis.position + offset - body->position) * stiffness +
                        (chassis.GetVelocityAt(offset) - body->velocity) * damper;
    body->force += force;
    chassis.SubtractForceAtPoint(offset, force);
}
