#include "physics/constraint.h"

namespace pTavik {

double pmRow::Speed() const {
    double speed = 0;
    for (int i = 0; i < partCount; ++i) {
        const Part& part = parts[size_t(i)];
        speed += Dot(part.linear, part.body->velocity);
        if (part.rigid) speed += Dot(part.angular, part.rigid->angularVelocity);
    }
    return speed;
}

double pmRow::InverseMass() const {
    double sum = 0;
    for (int i = 0; i < partCount; ++i) {
        const Part& part = parts[size_t(i)];
        sum += part.linear.LengthSquared() * part.body->inverseMass;
        if (part.rigid) sum += Dot(part.angular, part.rigid->worldInverseInertia * part.angular);
    }
    return sum;
}

void pmRow::Apply(double impulseChange) {
    for (int i = 0; i < partCount; ++i) {
        const Part& part = parts[size_t(i)];
        part.body->velocity += part.linear * (impulseChange * part.body->inverseMass);
        if (!part.rigid) continue;
        part.rigid->angularVelocity += part.rigid->worldInverseInertia * part.angular * impulseChange;
        part.rigid->angularMomentum += part.angular * impulseChange;  // the next step gets the spin from it
    }
}

void pmRow::Move(double distance) const {
    for (int i = 0; i < partCount; ++i) {
        const Part& part = parts[size_t(i)];
        part.body->position += part.linear * (distance * part.body->inverseMass);
        if (part.rigid) part.rigid->Turn(part.rigid->worldInverseInertia * part.angular * distance);
    }
}

uint8_t QuantizeSqrtByte(double value) {
    if (std::isnan(value)) return 255;
    return uint8_t(std::clamp(std::nearbyint(16 * std::sqrt(std::max(value, 0.0))) - 1, 0.0, 255.0));
}

}  // namespace pTavik
