// Small geometry helpers that the vehicle models share with the track path and the weather.
#pragma once

#include <optional>

#include "foundation/vector.h"

struct TriangleCrossing {
    Vec3d point, normal;  // the triangle's unit normal
};
// Where a segment crosses a triangle from its front to its back; a hit on an edge counts as outside.
[[nodiscard]] std::optional<TriangleCrossing> IntersectSegmentTriangle(const Vec3d& p0, const Vec3d& p1,
                                                                       const Vec3d& p2, const Vec3d& start,
                                                                       const Vec3d& end);

template <class To, class From>
Matrix3<To> ConvertMatrix(const Matrix3<From>& from) {
    Matrix3<To> to;
    for (int i = 0; i < 3; ++i) to.SetColumn(i, Vector3<To>(from.Column(i)));
    return to;
}

inline Vec3d Flat(const Vec3d& v) { return {v.x, 0, v.z}; }  // seen from above

inline bool NearlyEqual(double a, double b) { return std::fabs(a - b) < 1e-9; }

// In the horizontal plane: t such that start + t * along lies on the line through `point` in `direction`; the
// largest float when there is none.
[[nodiscard]] float IntersectLinesXZ(const Vec3& direction, const Vec3& point, const Vec3& start,
                                     const Vec3& along);
