// What all systems of bodies and constraints share: those of the physics editor and those of prototype cars.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "physics/constraint.h"

namespace pTavik {

// The type numbers that `pmBaseConstraint::Create` takes.
// clang-format off
enum pmConstraintType {
    IsoBallJoint_0, IsoBallJoint_1, IsoBallJoint_2, AnisoBallJoint_0, AnisoBallJoint_1, AnisoBallJoint_2,
    IsoPlungeJoint, Bar_0, Bar_1, Bar_2, Lever_2, Lever_3,
    IsoOriJoint_0, IsoOriJoint_1, AnisoOriJoint_0, AnisoOriJoint_1, AngularHinge, ConeTwist,
    RotJoint, RotJoint_X, RotJoint_Z, Gearbox, Gearbox_Z, Differential, Differential_ZX,
};
// clang-format on

struct pmSystemParameters {
    static constexpr double highestSampleRate = 50000;
    static constexpr int mostIterations = 10000;

    double SampleRate = 0;    // steps a second
    double GravityAccel = 0;  // m/s2 along y
    uint32_t SubsystemIters = 0, MotionIters = 0, LocationIters = 0;
};

// A body that nothing can move.
[[nodiscard]] pmRigidBody MakeStaticBody(std::string_view name = "Static World");

using pmEnds = std::array<pmRigidBody*, 4>;  // bodies A to D

// The bodies that `BindEnds` has bound a constraint to; null for an end that its type lacks.
[[nodiscard]] pmEnds GetEnds(const pmBaseConstraint& constraint);
// Binds a constraint to as many of the four bodies as its type takes, and resets its parameters. False for a
// plain `pmBaseConstraint`, which has no type and takes none.
bool BindEnds(pmBaseConstraint& constraint, const pmEnds& ends, double step);

// Whether the constraint's axes can be set. To find out by calling `SetAxis` would make it forget how far it
// has turned.
[[nodiscard]] bool HasFreeAxes(const pmBaseConstraint& constraint);

void StopBody(pmRigidBody& body);
void ClearImpulses(pmBaseConstraint& constraint);

}  // namespace pTavik
