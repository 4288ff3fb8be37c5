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
    // With the shape at that pose.
    [[nodiscard]] FloatBox GetBounds(const Pose& pose) const;
    [[nodiscard]] FloatBox GetBounds() const;  // of its whole way

    // False only when there can be no contact: with a shape that moves in the same time, or with a mesh as it
    // is placed.
    [[nodiscard]] bool MayTouch(const SweptBox& other) const;
    [[nodiscard]] bool MayTouch(const CollisionMesh& mesh) const;
};
