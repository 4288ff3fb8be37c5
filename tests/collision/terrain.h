// Pieces of ground for tests.
#pragma once

#include <cmath>
#include <functional>

#include "collision/mesh/collisionmesh.h"
#include "collision/mesh/heightgrid.h"
#include "collision/mesh/trianglemeshbuilder.h"

inline CollisionTriangleAttributes GroundAttributes(uint8_t surface = 0) {
    CollisionTriangleAttributes attributes;
    attributes.flags = CollisionTriangleAttributes::ground;
    attributes.surface = surface;
    return attributes;
}

// A rectangle of two triangles that faces up.
inline void AddQuad(TriangleMeshBuilder& builder, const Vec3d& low, double sizeX, double sizeZ,
                    const CollisionTriangleAttributes& attributes = GroundAttributes()) {
    const Vec3d x{sizeX, 0, 0}, z{0, 0, sizeZ};
    builder.AddTriangle(low, low + x, low + x + z, attributes);
    builder.AddTriangle(low, low + x + z, low + z, attributes);
}

// Adds ground of n x n squares around the origin.
inline void AddTerrain(TriangleMeshBuilder& builder, int n, double spacing,
                       const std::function<double(double, double)>& height) {
    std::vector<Vec3d> points;
    for (int i = 0; i <= n; ++i)
        for (int j = 0; j <= n; ++j) {
            const double x = (i - n / 2) * spacing, z = (j - n / 2) * spacing;
            points.emplace_back(x, height(x, z), z);
        }
    const auto point = [&](int i, int j) { return points[size_t(i * (n + 1) + j)]; };
    builder.Reserve(size_t(2 * n * n));
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j) {
            builder.AddTriangle(point(i, j), point(i + 1, j), point(i + 1, j + 1), GroundAttributes());
            builder.AddTriangle(point(i, j), point(i + 1, j + 1), point(i, j + 1), GroundAttributes());
        }
}

inline double Hills(double x, double z) { return 3 * std::sin(x * 0.1) * std::cos(z * 0.07) + 0.01 * x; }

// Finishes the builder and makes the mesh the one that answers height queries.
inline void MakeGround(CollisionMesh& mesh, TriangleMeshBuilder& builder) {
    builder.Finish();
    builder.TakePositionsAsFinal();
    mesh.BuildFromBuilder(builder);
    mesh.BuildHeightGrid(heightGrid);
}

// Adds a closed box around the origin, as moving meshes have it. Each side has n x n squares.
inline void AddBox(TriangleMeshBuilder& builder, const Vec3d& size, int n = 1) {
    for (int axis = 0; axis < 3; ++axis)
        for (const double side : {-0.5, 0.5}) {
            Vec3d origin, u, v;
            origin = size * -0.5;
            origin[axis] = size[axis] * side;
            u[(axis + (side > 0 ? 2 : 1)) % 3] = size[(axis + (side > 0 ? 2 : 1)) % 3] / n;
            v[(axis + (side > 0 ? 1 : 2)) % 3] = size[(axis + (side > 0 ? 1 : 2)) % 3] / n;
            for (int i = 0; i < n; ++i)
                for (int j = 0; j < n; ++j) {
                    const Vec3d o = origin + u * double(i) + v * double(j);
                    builder.AddTriangle(o, o + u, o + u + v);
                    builder.AddTriangle(o, o + u + v, o + v);
                }
        }
}

inline void MakeMoving(CollisionMesh& mesh, TriangleMeshBuilder& builder) {
    builder.Finish();
    builder.TakePositionsAsFinal();
    mesh.BuildFromBuilder(builder);
    mesh.MakeLocalCopy();
}

inline void Place(CollisionMesh& mesh, const Vec3d& position, const Vec3d& angles = {}) {
    mesh.position = position;
    mesh.orientation.SetEuler(angles);
    mesh.UpdateWorldVertices();
    mesh.UpdateWorldInnerVertices();
    mesh.RefitBounds();
}
