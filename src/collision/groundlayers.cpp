// Lays surfaces such as gravel beds onto the ground below them.
#include <limits>

#include "collision/mesh/collisionmesh.h"
#include "scene/scene.h"
#include "world/specialfx.h"

namespace {

// How far the point lies to the right of the line from a to b, seen from above.
double DistanceBeside(const Vec3d& a, const Vec3d& b, const Vec3d& point) {
    const double length = std::hypot(b.x - a.x, b.z - a.z);
    if (length == 0) return -std::numeric_limits<double>::infinity();  // a is b: the other edges decide
    return ((a.x - b.x) * (point.z - a.z) + (b.z - a.z) * (point.x - a.x)) / length;
}

}  // namespace

// Lays surfaces such as gravel beds onto the other ground, never onto one another.
void CollisionMesh::DrapeLayers() {
    std::vector<CollisionTriangle*> layers, ground;
    for (CollisionTriangle& triangle : triangles) {
        const TerrainMaterial* const terrain = GetTerrain(triangle);
        if (!terrain || terrain->onTop == 0) continue;
        layers.push_back(&triangle);
        if (!triangle.IsGround()) continue;
        ground.push_back(&triangle);
        triangle.flags &= uint8_t(~CollisionTriangleAttributes::ground);
    }
    // Vertices that a layer shares with the ground beside it keep their height. Otherwise that ground would
    // be lifted as well, once more for each triangle that meets there.
    std::vector<bool> fixed(vertices.size());
    for (const CollisionTriangle& triangle : triangles)
        if (triangle.IsGround())
            for (const uint32_t corner : triangle.vertices) fixed[corner] = true;
    for (CollisionTriangle* triangle : layers) {
        const TerrainMaterial& terrain = *GetTerrain(*triangle);
        DrapeTriangle(*triangle, double(terrain.onTop), double(terrain.sink), fixed);
    }
    for (CollisionTriangle* triangle : ground) triangle->flags |= CollisionTriangleAttributes::ground;
}

double CollisionMesh::HorizontalDistanceOutside(const CollisionTriangle& triangle, const Vec3d& point) const {
    const Vec3d &a = GetCorner(triangle, 0), &b = GetCorner(triangle, 1), &c = GetCorner(triangle, 2);
    return std::max({DistanceBeside(a, b, point), DistanceBeside(b, c, point), DistanceBeside(c, a, point)});
}

void CollisionMesh::DrapeTriangle(CollisionTriangle& triangle, double lift, double offset,
                                  const std::vector<bool>& fixed) {
    constexpr double reach = 0.15;  // m: how far above or below a corner the ground may lie
    const auto findGround = [&](const Vec3d& point, double& height) {
        const GroundHit hit = FindGround(point, reach);
        if (!hit || hit.height <= point.y - reach) return false;
        height = hit.height + lift + offset;
        return true;
    };
    double height = 0;
    for (const uint32_t corner : triangle.vertices)
        if (!fixed[corner] && findGround(vertices[corner].surface, height))
            vertices[corner].surface.y = height;
    for (int k = 0; k < 3; ++k) {
        if (fixed[triangle.vertices[k]] && fixed[triangle.vertices[(k + 1) % 3]]) continue;
        const Vec3d middle = (GetCorner(triangle, k) + GetCorner(triangle, (k + 1) % 3)) * 0.5;
        if (findGround(middle, height)) triangle.SetEdgeBulge(k, height - middle.y);
    }
}
