// The box around a mesh, an instance, a light or a projector: eight corners, the same corners in world space,
// and the axis-aligned bounds of those.
#pragma once

#include <vector>

#include "foundation/transform.h"

struct BoundingBox {
    static constexpr float farAway = 1e12f;

    // (min x, min y, min z), (min, max, min), (max, max, min), (max, min, min), then the same with max z.
    Vec3 corners[8];
    Vec3 transformed[8];
    Vec3 min{farAway, farAway, farAway}, max{-farAway, -farAway, -farAway};  // of the transformed corners

    bool IsEmpty() const { return min.x > max.x; }
    void SetEmpty();
    void SetFromMinMax(const Vec3& low, const Vec3& high);  // corners, transformed corners and bounds
    void Transform(const Matrix44& matrix);                 // fills the transformed corners only
    void ComputeMinMax() { ComputeMinMax(transformed); }
    void ComputeMinMax(const Vec3 (&points)[8]);
    void Grow(const Vec3& point);
    void Merge(const BoundingBox& other, bool rebuildCorners);
    Vec3 GetCentre() const { return (min + max) * 0.5f; }
    float GetRadius() const;  // from the centre to the farthest transformed corner
};

// The corners of the box between two points, in the order of `BoundingBox::corners`.
void FillCorners(const Vec3& low, const Vec3& high, Vec3 (&corners)[8]);

// The box along the main axes of a cloud of points.
struct OrientedBox {
    explicit OrientedBox(const std::vector<Vec3d>& points);  // needs at least one point

    Matrix33d axes;  // as columns
    Vec3d min, max;  // along the axes
    Vec3 centre;

    Vec3 Corner(bool x, bool y, bool z) const;  // true: the far side of that axis
};

struct Plane {
    Vec3 normal;
    float d = 0;
    float Distance(const Vec3& point) const { return Dot(normal, point) + d; }
    bool IsSet() const { return normal != Vec3() || d != 0; }
};

inline float DistanceSquared(const Vec3& a, const Vec3& b) { return (a - b).LengthSquared(); }
