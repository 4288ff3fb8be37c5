#include "collision/mesh/sweptbox.h"

#include "collision/mesh/collisionmesh.h"

namespace {

constexpr double roundingMargin = 0.005;  // m; the bounds are floats, which are rounded far from the origin

// The extent of a box along a direction, in multiples of the direction's length.
struct Span {
    double low, high;
};

double GetReach(const Vec3d& half, const Vec3d& direction) {
    return half.x * std::fabs(direction.x) + half.y * std::fabs(direction.y) +
           half.z * std::fabs(direction.z);
}

Span GetSpan(const SweptBox& box, const SweptBox::Pose& pose, const Vec3d& direction) {
    const Vec3d local = pose.orientation.TransposeTimes(direction);
    const double middle = Dot(direction, pose.position) + Dot(local, box.centre);
    const double reach = GetReach(box.half, local);
    return {middle - reach, middle + reach};
}

// Whether the boxes never meet along the direction. Their points move in straight lines, so it is enough that
// one box lies on the same side of the other both before and after.
bool AreApartAlong(const SweptBox& a, const SweptBox& b, const Vec3d& direction) {
    const Span aAfter = GetSpan(a, a.after, direction), bAfter = GetSpan(b, b.after, direction);
    if (aAfter.high < bAfter.low)
        return GetSpan(a, a.before, direction).high < GetSpan(b, b.before, direction).low;
    return bAfter.high < aAfter.low &&
           GetSpan(b, b.before, direction).high < GetSpan(a, a.before, direction).low;
}

bool IsClearOf(const SweptBox& box, const CollisionMesh& mesh, const CollisionTriangle& triangle) {
    const Vec3d& origin = mesh.GetCorner(triangle, 0);
    const Vec3d normal = Cross(mesh.GetCorner(triangle, 2) - origin, mesh.GetCorner(triangle, 1) - origin);
    Span shell{Dot(normal, origin), Dot(normal, origin)};
    for (const uint32_t vertex : triangle.vertices) {
        const double level = Dot(normal, mesh.vertices[vertex].inner);
        shell = {std::min(shell.low, level), std::max(shell.high, level)};
    }
    const Span before = GetSpan(box, box.before, normal), after = GetSpan(box, box.after, normal);
    return std::min(before.low, after.low) > shell.high || std::max(before.high, after.high) < shell.low;
}

}  // namespace

void SweptBox::SetLocalBounds(const FloatBox& box) {
    const Vec3d low(box.min[0], box.min[1], box.min[2]), high(box.max[0], box.max[1], box.max[2]);
    centre = (low + high) * 0.5;
    half = (high - low) * 0.5 + Vec3d(roundingMargin, roundingMargin, roundingMargin);
}

FloatBox SweptBox::GetBounds(const Pose& pose) const {
    const Vec3d middle = pose.orientation * centre + pose.position;
    const Vec3d reach(GetReach(half, pose.orientation.Row(0)), GetReach(half, pose.orientation.Row(1)),
                      GetReach(half, pose.orientation.Row(2)));
    const Vec3 low(middle - reach), high(middle + reach);
    return {{low.x, low.y, low.z}, {high.x, high.y, high.z}};
}

FloatBox SweptBox::GetBounds() const {
    FloatBox bounds = GetBounds(before);
    bounds.Add(GetBounds(after));
    return bounds;
}

bool SweptBox::MayTouch(const SweptBox& other) const {
    for (const int axis : {0, 2, 1})  // the vertical axis last, since cars are seldom above each other
        if (AreApartAlong(*this, other, after.orientation.Column(axis)) ||
            AreApartAlong(*this, other, other.after.orientation.Column(axis)))
            return false;
    return true;
}

bool SweptBox::MayTouch(const CollisionMesh& mesh) const {
    const FloatBox bounds = GetBounds();
    bool near = false;
    VisitLeaves(
        mesh.nodes, [&](const FloatBox& box) { return !near && box.Overlaps(bounds); },
        [&](const CollisionNode& leaf) {
            for (uint32_t t = leaf.link; t < leaf.link + leaf.LeafCount(); ++t)
                near = near || !IsClearOf(*this, mesh, mesh.triangles[t]);
        });
    return near;
}
