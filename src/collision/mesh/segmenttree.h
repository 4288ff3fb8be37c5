// Line segments in a tree of boxes: a tyre's probes, asked which of them pierce a triangle of the track.
#pragma once

#include <cstdint>
#include <vector>

#include "collision/mesh/boundingtree.h"
#include "foundation/vector.h"

struct Segment {
    Vec3d start, end;
};

struct SegmentHit {
    uint32_t segment;  // in the caller's order
    double depth;      // m from the triangle's plane to the segment's end behind it
    Vec3d point;       // where the segment crosses the triangle
    Vec3d normal;      // unit
};

class SegmentTree {
  public:
    static constexpr uint32_t segmentLimit = 65536;

    // In the caller's order until `Build`, then in the tree's. To move the segments later, write segment i to
    // place `toTree[i]`, then call `RefitBounds`.
    std::vector<Segment> segments;
    std::vector<uint16_t> toTree, toCaller;

    void Clear() { *this = SegmentTree(); }
    void Allocate(uint32_t count);  // for the caller to fill
    [[nodiscard]] bool Build();     // false when there are too many segments
    void RefitBounds();
    // Finds the places in `segments` of those whose leaves overlap the box. The list is emptied first.
    void CollectInBox(const FloatBox& box, std::vector<uint16_t>& places) const;
    // Appends the segments that pass through the triangle from its front side.
    void IntersectTriangle(const Vec3d& p0, const Vec3d& p1, const Vec3d& p2,
                           std::vector<SegmentHit>& hits) const;

  private:
    std::vector<CollisionNode> nodes;
};
