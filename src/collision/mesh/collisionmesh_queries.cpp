// Which triangles a box or a segment may touch, and laying triangles onto the ground.
#include <limits>

#include "collision/mesh/collisionmesh.h"

namespace {

// A segment from one end over its half vector to the other; false when it passes beside the box.
bool TouchesBox(const Vec3d& start, const Vec3d& half, const FloatBox& box) {
    Vec3d extent, middle, size;
    for (int axis = 0; axis < 3; ++axis) {
        extent[axis] = double((box.max[axis] - box.min[axis]) * 0.5f);
        middle[axis] = start[axis] + half[axis] - double((box.min[axis] + box.max[axis]) * 0.5f);
        size[axis] = std::fabs(half[axis]);
    }
    for (int axis = 0; axis < 3; ++axis) {
        const int a = (axis + 1) % 3, b = (axis + 2) % 3;
        if (!(std::fabs(middle[axis]) <= extent[axis] + size[axis])) return false;
        if (!(std::fabs(half[a] * middle[b] - half[b] * middle[a]) <=
              extent[a] * size[b] + extent[b] * size[a]))
            return false;
    }
    return true;
}

// How far the point lies to the right of the line from a to b, seen from above.
double DistanceBeside(const Vec3d& a, const Vec3d& b, const Vec3d& point) {
    const double length = std::hypot(b.x - a.x, b.z - a.z);
    if (length == 0) return -std::numeric_limits<double>::infinity();  // no line: the others decide
    return ((a.x - b.x) * (point.z - a.z) + (b.z - a.z) * (point.x - a.x)) / length;
}

}  // namespace

void CollisionMesh::CollectTrianglesInBox(const FloatBox& box, TriangleList& list) const {
    list.clear();
    VisitLeaves(
        nodes, [&](const FloatBox& nodeBox) { return nodeBox.Overlaps(box); },
        [&](const CollisionNode& leaf) {
            for (uint32_t t = 0; t < leaf.LeafCount(); ++t) list.push_back(&triangles[leaf.link + t]);
        });
}

void CollisionMesh::CollectTrianglesAlongSegment(const Vec3d& point, const Vec3d& half,
                                                 TriangleList& list) const {
    list.clear();
    VisitLeaves(
        nodes, [&](const FloatBox& box) { return TouchesBox(point, half, box); },
        [&](const CollisionNode& leaf) {
            for (uint32_t t = 0; t < leaf.LeafCount(); ++t) list.push_back(&triangles[leaf.link + t]);
        });
}

double CollisionMesh::HorizontalDistanceOutside(const CollisionTriangle& triangle, const Vec3d& point) const {
    const Vec3d &a = GetCorner(triangle, 0), &b = GetCorner(triangle, 1), &c = GetCorner(triangle, 2);
    return std::max({DistanceBeside(a, b, point), DistanceBeside(b, c, point), DistanceBeside(c, a, point)});
}

void CollisionMesh::DrapeTriangle(CollisionTriangle& triangle, double lift, double offset) {
    constexpr double reach = 0.15;  // m, above and below
    const auto findGround = [&](const Vec3d& point, double& height) {
        const GroundHit hit = FindGround(point, reach);
        if (!hit || hit.height <= point.y - reach) return false;
        height = hit.height + lift + offset;
        return true;
    };
    double height = 0;
    for (const uint32_t corner : triangle.vertices)
        if (findGround(vertices[corner].surface, height)) vertices[corner].surface.y = height;
    for (int k = 0; k < 3; ++k) {
        const Vec3d middle = (GetCorner(triangle, k) + GetCorner(triangle, (k + 1) % 3)) * 0.5;
        if (findGround(middle, height)) triangle.SetEdgeBulge(k, height - middle.y);
    }
}
