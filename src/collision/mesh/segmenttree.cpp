/*
 * Keeps line segments in the order of a bounding tree's leaves, so that a leaf names its segments
 * by a first place and a count, while two index maps lead between that order and the caller's.
 * Allocate comes first, then the caller fills the segments and Build sorts them and makes the
 * nodes; RefitBounds follows whenever segments have moved. The queries descend through the nodes'
 * boxes to the leaves they overlap.
 */
#include "collision/mesh/segmenttree.h"

#include <numeric>

namespace {

// Finds the bounds of the part of the triangle's outline that lies inside the box; false when none does.
bool ClipOutline(const Vec3d (&corners)[3], const FloatBox& box, FloatBox& clipped) {
    struct Edge {
        Vec3d a, b;
        bool present = true;
    } edges[3];
    for (int k = 0; k < 3; ++k) edges[k] = {corners[k], corners[(k + 1) % 3]};
    for (const double side : {1.0, -1.0})  // the lower planes, then the upper ones
        for (int axis = 0; axis < 3; ++axis) {
            const double plane = side > 0 ? box.min[axis] : box.max[axis];
            for (Edge& edge : edges) {
                const double a = (edge.a[axis] - plane) * side, b = (edge.b[axis] - plane) * side;
                // The outer end of a crossing edge moves onto the plane: with a = -1 and b = 3 the
                // start moves by -1 / -4, a quarter of the edge. An edge with one end outside and
                // none strictly inside is dropped for good.
                if (a < 0 && b > 0)
                    edge.a += (edge.b - edge.a) * (a / (a - b));
                else if (b < 0 && a > 0)
                    edge.b += (edge.a - edge.b) * (b / (b - a));
                else if (a < 0 || b < 0)
                    edge.present = false;
            }
        }
    clipped = FloatBox();
    bool any = false;
    for (const Edge& edge : edges) {
        if (!edge.present) continue;
        clipped.Add(edge.a);
        clipped.Add(edge.b);
        any = true;
    }
    return any;
}

FloatBox Intersect(const FloatBox& a, const FloatBox& b) {
    FloatBox shared;
    for (int axis = 0; axis < 3; ++axis) {
        shared.min[axis] = std::max(a.min[axis], b.min[axis]);
        // Boxes that are apart get an extent of zero: [0, 1] and [3, 4] give 3 to 3. Two negative
        // extents could otherwise multiply to a positive volume.
        shared.max[axis] = std::max(std::min(a.max[axis], b.max[axis]), shared.min[axis]);
    }
    return shared;
}

}  // namespace

void SegmentTree::Allocate(uint32_t count) {
    Clear();
    segments.resize(count);
    if (count > segmentLimit) return;
    toTree.resize(count);
    // The maps start as the identity, so writing through `toTree` also works before Build.
    std::iota(toTree.begin(), toTree.end(), uint16_t(0));
    toCaller = toTree;
}

bool SegmentTree::Build() {
    if (segments.size() > segmentLimit || segments.size() != toTree.size()) return false;
    std::vector<FloatBox> boxes(segments.size());
    for (size_t i = 0; i < segments.size(); ++i)
        boxes[i].Add(segments[i].start), boxes[i].Add(segments[i].end);
    BoundingTree tree = BuildBoundingTree(boxes);
    nodes = std::move(tree.nodes);
    std::vector<Segment> moved(segments.size());
    for (size_t place = 0; place < segments.size(); ++place) {
        // If the order is 2, 0, 1, place 0 takes segment 2: `toTree[2]` is 0 and `toCaller[0]` is
        // 2. The maps are overwritten, not combined, so Build must run only once per Allocate.
        const uint32_t index = tree.order[place];
        moved[place] = segments[index];
        toTree[index] = uint16_t(place);
        toCaller[place] = uint16_t(index);
    }
    segments = std::move(moved);
    RefitBounds();
    return true;
}

void SegmentTree::RefitBounds() {
    RefitTree(nodes, [&](CollisionNode& leaf) {
        for (uint32_t s = leaf.link; s < leaf.link + leaf.LeafCount(); ++s) {
            leaf.box.Add(segments[s].start);
            leaf.box.Add(segments[s].end);
        }
    });
}

void SegmentTree::CollectInBox(const FloatBox& box, std::vector<uint16_t>& places) const {
    places.clear();
    VisitLeaves(
        nodes, [&](const FloatBox& nodeBox) { return nodeBox.Overlaps(box); },
        [&](const CollisionNode& leaf) {
            // These are places in the tree's order, whereas a SegmentHit carries the caller's
            // index.
            for (uint32_t s = 0; s < leaf.LeafCount(); ++s) places.push_back(uint16_t(leaf.link + s));
        });
}

void SegmentTree::IntersectTriangle(const Vec3d& p0, const Vec3d& p1, const Vec3d& p2,
                                    std::vector<SegmentHit>& hits) const {
    if (nodes.empty()) return;
    const Vec3d corners[3] = {p0, p1, p2};
    const Vec3d normal = Cross(p2 - p0, p1 - p0);
    const double level = Dot(normal, p0);
    FloatBox query;
    for (const Vec3d& corner : corners) query.Add(corner);
    // The bounds of a triangle that is large against the tree would take in nearly all segments. Only the
    // part of its outline near the segments counts then.
    const FloatBox& root = nodes[0].box;
    if (8 * Intersect(query, root).Volume() > root.Volume() && !ClipOutline(corners, root, query)) return;

    const Vec3d unit = normal.Normalized();
    // These point out of the triangle whichever way it is wound, so inside it no product below is
    // positive.
    const Vec3d edgeNormals[3] = {Cross(normal, p1 - p0), Cross(normal, p2 - p1), Cross(normal, p0 - p2)};
    VisitLeaves(
        nodes, [&](const FloatBox& box) { return box.Overlaps(query); },
        [&](const CollisionNode& leaf) {
            for (uint32_t s = leaf.link; s < leaf.link + leaf.LeafCount(); ++s) {
                const Segment& segment = segments[s];
                const double a = Dot(normal, segment.start), b = Dot(normal, segment.end);
                // The start must lie in front of the plane or in it, the end behind or in it.
                // Equal levels would divide by zero; they occur for segments parallel to the plane
                // and for triangles without area.
                if (!(b <= level && level <= a) || a == b) continue;
                const Vec3d point = segment.start + (segment.end - segment.start) * ((a - level) / (a - b));
                bool inside = true;
                for (int k = 0; k < 3; ++k) inside &= Dot(edgeNormals[k], point - corners[k]) <= 0;
                if (inside) hits.push_back({toCaller[s], Dot(point - segment.end, unit), point, unit});
            }
        });
}
