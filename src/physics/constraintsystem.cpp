#include "physics/constraintsystem.h"

#include <limits>

namespace pTavik {

pmRigidBody MakeStaticBody(std::string_view name) {
    constexpr double infinity = std::numeric_limits<double>::infinity();
    pmRigidBody body;
    body.SetName(name);
    body.SetMass(infinity);
    body.SetInertiaKeepMomentum({infinity, infinity, infinity});
    return body;
}

pmEnds GetEnds(const pmBaseConstraint& constraint) {
    const auto either = [](pmRigidBody* rigid, pmPointMass* point) {
        return rigid ? rigid : static_cast<pmRigidBody*>(point);
    };
    return {either(constraint.GetBodyARigid(), constraint.GetBodyAPoint()),
            either(constraint.GetBodyBRigid(), constraint.GetBodyBPoint()), constraint.GetBodyC(),
            constraint.GetBodyD()};
}

bool BindEnds(pmBaseConstraint& constraint, const pmEnds& ends, double step) {
    const auto [a, b, c, d] = ends;
    return constraint.BindPointPoint(*a, *b, step) || constraint.BindRigidPoint(*a, *b, step) ||
           constraint.BindRigidRigid(*a, *b, step) || constraint.BindThreeBodies(*a, *b, *c, step) ||
           constraint.BindFourBodies(*a, *b, *c, *d, step);
}

bool HasFreeAxes(const pmBaseConstraint& constraint) {
    const int type = constraint.GetType();
    return type == RotJoint || type == Gearbox || type == Differential;
}

void StopBody(pmRigidBody& body) {
    body.velocity = body.angularVelocity = {};
    body.UpdateAngularMomentum();
}

void ClearImpulses(pmBaseConstraint& constraint) {
    for (int row = 0; row < 3; ++row) constraint.SetScalarParam(pmBaseConstraint::AccumImpulse + row, 0);
}

}  // namespace pTavik
