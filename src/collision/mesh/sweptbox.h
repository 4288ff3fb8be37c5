// A box around a moving shape, where it was before a collision pass and where it is after it. Most shapes
// touch nothing in most passes: their box tells that for a small part of what placing and testing their mesh
// costs.
#pragma once

#include "collision/mesh/boundingtree.h"

class CollisionMesh;

struct SweptBox {
    struct Pose {
        Vec3d position;
        Matrix33d orientation;  // world = orientation x local + position
    };

    Vec3d centre, half;  // m, in the shape's own axes
    Pose before, after;

    void SetLocalBounds(const FloatBox& box);
    // The bounds in the world, with the shape at that pose.
    [[nodiscard]] FloatBox GetBounds(const Pose& pose) const;
    [[nodiscard]] FloatBox GetBounds() const;  // around the shape at both poses and between them

    // False only when there can be no contact, with another shape that moves in the same pass or with a mesh
    // that stands still.
    [[nodiscard]] bool MayTouch(const SweptBox& other) const;
    [[nodiscard]] bool MayTouch(const CollisionMesh& mesh) const;
};
