// Bodies of the constraint library: point masses and rigid bodies, each moved by its own accumulators.
//
// A step: forces, IntegrateVelocity, whatever changes the velocities (constraints, contacts),
// IntegratePosition. A mass or moment that is infinite holds its body still.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/vector.h"

namespace pTavik {

class pmPointMass {
  public:
    std::string name;
    double mass = 1;  // kg
    Vec3d force;      // N, until the next IntegrateVelocity
    Vec3d velocity;   // m/s
    Vec3d position;   // m
    double inverseMass = 1;

    void SetName(std::string_view text) { name = text; }
    void SetMass(double kg);
    void Reset() { *this = pmPointMass(); }
};

class pmRigidBody : public pmPointMass {
  public:
    Matrix33d orientation;          // body axes to world
    Matrix33d worldInverseInertia;  // 1/(kg m2)
    Vec3d angularVelocity;          // rad/s, world
    Vec3d angularMomentum;          // kg m2/s, world
    Vec3d torque;                   // N m, until the next IntegrateVelocity
    Vec3d inertia{1, 1, 1};         // kg m2, about the body's axes
    Vec3d inverseInertia{1, 1, 1};
    uint32_t reortho;  // its low 7 bits count the turns until the next orthonormalisation

    pmRigidBody();
    void Reset() { *this = pmRigidBody(); }
    void Assign(const pmRigidBody& source);  // everything but the name: the copy has none

    void SetInertia(const Vec3d& principal);              // the angular velocity stays
    void SetInertiaKeepMomentum(const Vec3d& principal);  // the angular momentum stays
    void SetOrientation(const Matrix33d& to);             // turns velocity and momentum along
    void ReplaceOrientation(const Matrix33d& to);         // velocity and momentum stay
    void SetPose(const Matrix33d& to, const Vec3d& at);
    void UpdateAngularVelocity() { angularVelocity = worldInverseInertia * angularMomentum; }
    void UpdateAngularMomentum();  // after the angular velocity was written

    void IntegrateVelocity(double step);
    void IntegratePosition(double step);
    // Turns the body alone, by an axis times an angle in the world.
    void Turn(const Vec3d& turn);

    Vec3d LocalToWorldVector(const Vec3d& v) const { return orientation * v; }
    Vec3d WorldToLocalPoint(const Vec3d& p) const { return orientation.TransposeTimes(p - position); }
    Vec3d GetEulerAngles() const { return orientation.GetEuler(); }
    double KineticEnergy() const;  // J
};

}  // namespace pTavik
