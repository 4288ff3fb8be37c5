#include "ai/path/ground.h"

#include <algorithm>
#include <optional>

#include "ai/path/waypoint.h"
#include "collision/trackheight.h"
#include "world/specialfx.h"

namespace {

void SetBoxAxis(FloatBox& box, int axis, float a, float b) {
    box.min[axis] = std::min(a, b);
    box.max[axis] = std::max(a, b);
}

// The share of the way at which the way pierces the triangle, from either side; none when it misses.
std::optional<double> Pierce(const Vec3d& from, const Vec3d& way, const CollisionTriangle& triangle) {
    const Vec3d& corner = TrackCollisionMesh.GetCorner(triangle, 0);
    const Vec3d edge1 = TrackCollisionMesh.GetCorner(triangle, 1) - corner;
    const Vec3d edge2 = TrackCollisionMesh.GetCorner(triangle, 2) - corner;
    const Vec3d p = Cross(way, edge2), offset = from - corner, q = Cross(offset, edge1);
    const double determinant = Dot(edge1, p);
    if (determinant == 0) return std::nullopt;
    const double u = Dot(offset, p) / determinant, v = Dot(way, q) / determinant;
    const double share = Dot(edge2, q) / determinant;
    if (u < 0 || v < 0 || u + v > 1 || share < 0 || share > 1) return std::nullopt;
    return share;
}

std::optional<Vec3> FindObstacle(const Vec3& from, const Vec3& to) {
    thread_local TriangleList triangles;
    FloatBox box;
    for (int axis = 0; axis < 3; ++axis) SetBoxAxis(box, axis, from[axis], to[axis]);
    TrackCollisionMesh.CollectTrianglesInBox(box, triangles);
    std::optional<double> nearest;
    for (const CollisionTriangle* triangle : triangles) {
        const std::optional<double> share = Pierce(Vec3d(from), Vec3d(to - from), *triangle);
        if (share && (!nearest || *share < *nearest)) nearest = share;
    }
    if (!nearest) return std::nullopt;
    return Vec3Lerp(from, to, float(*nearest));
}

}  // namespace

GroundHit ProbeGround(const Vec3& point, float range) {
    return QueryTrackGroundHeight(Vec3d(point), double(range));
}

float GroundHeightAt(const Vec3& point) {
    constexpr float range = 8;  // m
    const GroundHit ground = ProbeGround(point, range);
    return ground ? float(ground.height) : point.y;
}

// Long steps at first, halved whenever one meets something: it may be just rising ground.
float MeasureFreeDistance(const Vec3& start, const Vec3& direction, float height, float limit) {
    constexpr float range = 0.75f, firstStep = 4, finestStep = 0.15f;  // m
    const GroundHit first = ProbeGround(start, range);
    if (!first) return 0;
    const Vec3 origin(start.x, float(first.height) + height, start.z);
    Vec3 at = origin;
    for (float travelled = 0, step = firstStep; travelled < limit;) {
        Vec3 target = start + direction * (travelled + step);
        target.y = at.y + direction.y * step;
        if (const std::optional<Vec3> obstacle = FindObstacle(at, target)) {
            if (step < finestStep) return std::min((*obstacle - origin).Length(), limit);
            step /= 2;
        } else if (const GroundHit ground = ProbeGround(target, range)) {
            at = {target.x, float(ground.height) + height, target.z};
            travelled += step;
        } else {
            if (step < finestStep) return std::min(travelled + 0.001f * step, limit);
            step /= 2;
        }
    }
    return limit;
}
