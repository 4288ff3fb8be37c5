#include "scene/boundingbox.h"

#include "foundation/expect.h"
#include "foundation/linear.h"

void FillCorners(const Vec3& low, const Vec3& high, Vec3 (&corners)[8]) {
    for (int i = 0; i < 8; ++i) {
        const int side = i & 3;
        corners[i] = {side >= 2 ? high.x : low.x, side == 1 || side == 2 ? high.y : low.y,
                      i >= 4 ? high.z : low.z};
    }
}

void BoundingBox::SetEmpty() {
    min = {farAway, farAway, farAway};
    max = {-farAway, -farAway, -farAway};
}

void BoundingBox::SetFromMinMax(const Vec3& low, const Vec3& high) {
    min = low, max = high;
    FillCorners(low, high, corners);
    std::copy(std::begin(corners), std::end(corners), transformed);
}

void BoundingBox::Transform(const Matrix44& matrix) {
    if (matrix.flags & Matrix44::identityBit) {
        std::copy(std::begin(corners), std::end(corners), transformed);
    } else {
        for (int i = 0; i < 8; ++i) transformed[i] = TransformPoint(corners[i], matrix);
    }
}

void BoundingBox::ComputeMinMax(const Vec3 (&points)[8]) {
    SetEmpty();
    for (const Vec3& point : points) Grow(point);
}

void BoundingBox::Grow(const Vec3& p) {
    min = {std::min(min.x, p.x), std::min(min.y, p.y), std::min(min.z, p.z)};
    max = {std::max(max.x, p.x), std::max(max.y, p.y), std::max(max.z, p.z)};
}

void BoundingBox::Merge(const BoundingBox& other, bool rebuildCorners) {
    Grow(other.min), Grow(other.max);
    if (rebuildCorners) FillCorners(min, max, corners);
}

float BoundingBox::GetRadius() const {
    const Vec3 centre = GetCentre();
    float squared = 0;
    for (const Vec3& corner : transformed) squared = std::max(squared, (corner - centre).LengthSquared());
    return std::sqrt(squared);
}

OrientedBox::OrientedBox(const std::vector<Vec3d>& points) {
    Expect(!points.empty());
    Vec3d mean;
    Matrix33d products;
    for (auto& row : products.m) row[0] = row[1] = row[2] = 0;
    for (const Vec3d& p : points) {
        mean += p;
        for (int i = 0; i < 3; ++i)
            for (int j = 0; j < 3; ++j) products.m[i][j] += p[i] * p[j];
    }
    const double count = double(points.size());
    mean = mean / count;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) products.m[i][j] = products.m[i][j] / count - mean[i] * mean[j];
    axes = SymmetricEigen3(products).vectors;

    constexpr double unset = BoundingBox::farAway;
    min = {unset, unset, unset}, max = {-unset, -unset, -unset};
    for (const Vec3d& p : points) {
        const Vec3d along = axes.TransposeTimes(p);
        for (int i = 0; i < 3; ++i) {
            min[i] = std::min(min[i], along[i]);
            max[i] = std::max(max[i], along[i]);
        }
    }
    centre = Vec3(axes * ((min + max) * 0.5));
}

Vec3 OrientedBox::Corner(bool x, bool y, bool z) const {
    return Vec3(axes * Vec3d{(x ? max : min).x, (y ? max : min).y, (z ? max : min).z});
}
