// The physics editor's pictures of bodies and constraints, drawn into the colour batch. Colours are ARGB.
#pragma once

#include <array>
#include <cstdint>

#include "devtools/physicseditor/graphicsreps.h"
#include "physics/constraint.h"

void DrawBody(const pTavik::pmRigidBody& body, const RigidBodyGraphicsRep& rep, uint32_t color);

struct ConstraintColors {
    static constexpr uint32_t ofWorld = 0x80000000;
    uint32_t own;
    std::array<uint32_t, 4> ends{ofWorld, ofWorld, ofWorld, ofWorld};  // of bodies A to D
};
// Shows where the constraint holds its bodies, its axes and limits, and how the bodies are turned against
// each other.
void DrawConstraint(const pTavik::pmBaseConstraint& constraint, const ConstraintGraphicsRep& rep,
                    const ConstraintColors& colors);
