// Which triangles a box or a segment may touch.
#include "collision/mesh/collisionmesh.h"

namespace {

// Whether the segment from `start` to `start` + 2 * `half` touches the box.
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
