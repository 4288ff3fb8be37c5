#include "vehicle/vehiclegeometry.h"

#include <cfloat>

std::optional<TriangleCrossing> IntersectSegmentTriangle(const Vec3d& p0, const Vec3d& p1, const Vec3d& p2,
                                                         const Vec3d& start, const Vec3d& end) {
    const Vec3d normal = Cross(p0 - p2, p1 - p2);
    const double plane = Dot(normal, p2), before = Dot(normal, start) - plane,
                 after = Dot(normal, end) - plane;
    if (before <= 0 || after > 0) return {};
    const Vec3d hit = start + (end - start) * (before / (before - after));
    // Whether the hit is on the inner side of an edge, where the opposite corner lies.
    const auto inside = [&](const Vec3d& edge, const Vec3d& on, const Vec3d& opposite) {
        const Vec3d inward = Cross(normal, edge);
        return Dot(inward, opposite - on) * Dot(inward, hit - on) > 0;
    };
    if (!inside(p1 - p2, p2, p0) || !inside(p0 - p2, p2, p1) || !inside(p0 - p1, p1, p2)) return {};
    return TriangleCrossing{hit, normal.Normalized()};
}

float IntersectLinesXZ(const Vec3& direction, const Vec3& point, const Vec3& start, const Vec3& along) {
    float distance, speed;  // distance from the line, and its change over `along`
    if (direction.x != 0) {
        const float slope = direction.z / direction.x;
        distance = (point.z - start.z) - slope * (point.x - start.x);
        speed = along.z - slope * along.x;
    } else if (direction.z != 0) {
        distance = point.x - start.x;
        speed = along.x;
    } else {
        return FLT_MAX;
    }
    return speed != 0 ? distance / speed : FLT_MAX;
}
