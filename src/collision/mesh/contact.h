// Where two collision meshes touch.
#pragma once

#include <cstdint>
#include <utility>

#include "foundation/vector.h"

class CollisionMesh;

struct ContactFeature {
    enum Kind : int32_t { vertex = 0, edge = 1, face = 2 };

    const CollisionMesh* mesh = nullptr;
    Kind kind = vertex;
    uint32_t a = 0, b = 0;  // a vertex, an edge's two vertices with the smaller first, or a triangle
    friend bool operator==(const ContactFeature&, const ContactFeature&) = default;
};

struct CollisionContact {
    ContactFeature first, second;
    Vec3d firstPoint, secondPoint;  // each in its mesh's own frame
    Vec3d normal;                   // unit, world, out of the first into the second
    double depth = 0;               // m, of the penetration

    void Swap() {
        std::swap(first, second);
        std::swap(firstPoint, secondPoint);
        normal = -normal;
    }
};
