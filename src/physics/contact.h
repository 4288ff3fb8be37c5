// A point where two bodies touch. Every collision pass makes its contacts anew, so there are many of them, in
// arrays.
//
// Use of a contact: set its fields, Prepare, then Update once, SolveImpulse and CorrectPenetration several
// times.
#pragma once

#include "physics/constraint.h"

namespace pTavik {

class t_pmContact final : public pmBaseConstraint {
  public:
    double spring = 0, damper = 0;  // N/m, N s/m
    double allowance = 0;           // m of penetration that is not corrected
    double friction = 0;            // negated, since the normal impulse is negative too
    Vec3d normal;                   // unit, world, from the first body to the second
    Vec3d firstPoint, secondPoint;  // each in its body's axes

    bool Bind(pmRigidBody& a, pmRigidBody& b, double seconds) { return BindRigidRigid(a, b, seconds); }
    bool BindRigidRigid(pmRigidBody& a, pmRigidBody& b, double seconds) override;
    pmRigidBody* GetBodyARigid() const override { return first; }
    pmRigidBody* GetBodyBRigid() const override { return second; }
    int GetType() const override { return typeCount; }

    void Prepare();  // called after every change of spring, damper or step
    void Update();
    void SolveImpulse();
    void CorrectPenetration();
    Vec3d GetImpulse() const;  // N s on the first body

    void IterateMotion() override { SolveImpulse(); }
    void IterateLocation() override { CorrectPenetration(); }

  private:
    Vec3d GetSlip() const;  // velocity of the first point as seen from the second
    void Push(const Vec3d& impulse);
    double InverseMass(const Vec3d& direction) const;

    pmRigidBody *first = nullptr, *second = nullptr;
    double step = 0, softness = 0, errorRate = 0, bias = 0;
    double normalFactor = 0, normalImpulse = 0;
    std::array<Vec3d, 2> tangents;
    std::array<double, 2> tangentFactors{}, tangentImpulses{};
    Vec3d firstArm, secondArm;  // world axes, from each body's centre to its point
    bool on = false;
};

}  // namespace pTavik
