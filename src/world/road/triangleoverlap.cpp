#include "world/road/triangleoverlap.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace {

// A point by its barycentric coordinates at corners 1 and 2 of the first triangle; corner 0 has what is left
// of 1. The processor works on both at once.
using Corner = float __attribute__((vector_size(8)));

template <size_t corner>
float Share(const Corner& point) {
    return corner == 0 ? 1 - point[0] - point[1] : point[corner - 1];
}

struct Outline {
    Corner corners[10];  // room for six, for a few more through rounding, and for one that is not kept
    size_t count = 0;
};

template <size_t edge>
bool IsBeyond(const Outline& triangle) {
    const auto outside = [&](size_t k) { return Share<edge>(triangle.corners[k]) <= 0; };
    return outside(0) & outside(1) & outside(2);
}

// Cuts off what lies beyond an edge of the first triangle; `edge` is the number of the corner opposite to it.
// Which corners of the outline stay is as good as random. So all are written, but counted only when they
// stay: that is much quicker than a branch for each.
template <size_t edge>
void Cut(Outline& outline) {
    bool crossed = false;
    for (const Corner& corner : std::span(outline.corners, outline.count)) crossed |= Share<edge>(corner) < 0;
    if (!crossed) return;

    const Outline from = outline;
    size_t count = 0;
    Corner start = from.corners[std::max<size_t>(from.count, 1) - 1];
    float startDepth = Share<edge>(start);
    for (const Corner& end : std::span(from.corners, from.count)) {
        const float endDepth = Share<edge>(end);
        outline.corners[count] = start + (end - start) * (startDepth / (startDepth - endDepth));
        count += (startDepth < 0) != (endDepth < 0);
        outline.corners[count] = end;
        count += !(endDepth < 0);
        start = end, startDepth = endDepth;
    }
    outline.count = count;
}

}  // namespace

bool TriangleOverlapWeights(const PlaneTriangle& first, const PlaneTriangle& second,
                            TriangleOverlap& overlap) {
    const auto fromOrigin = [&](const PlanePoint& p) {
        return PlanePoint{p.x - first[0].x, p.y - first[0].y};
    };
    const PlanePoint edge1 = fromOrigin(first[1]), edge2 = fromOrigin(first[2]);
    const float firstArea = GetSignedTwiceArea(first);
    overlap = {.firstArea = std::fabs(firstArea)};
    if (firstArea == 0 || GetSignedTwiceArea(second) == 0) return false;

    Outline outline;
    for (const PlanePoint& corner : second) {
        const PlanePoint p = fromOrigin(corner);
        outline.corners[outline.count++] =
            Corner{p.x * edge2.y - p.y * edge2.x, edge1.x * p.y - edge1.y * p.x} / firstArea;
    }
    if (IsBeyond<0>(outline) | IsBeyond<1>(outline) | IsBeyond<2>(outline)) return false;
    Cut<0>(outline), Cut<1>(outline), Cut<2>(outline);
    if (outline.count < 3) return false;

    // The overlap is taken as a fan of triangles from one corner. Its centre is the mean of their centres,
    // weighted by area.
    const Corner& start = outline.corners[0];
    float area = 0;  // of the overlap, as a share of the first triangle's
    Corner moment{};
    for (size_t k = 1; k + 1 < outline.count; ++k) {
        const Corner near = outline.corners[k] - start, far = outline.corners[k + 1] - start;
        const float part = near[0] * far[1] - near[1] * far[0];
        area += part, moment += part * (near + far);
    }
    if (area == 0) return false;

    const Corner centre = start + moment / (3 * area);
    overlap.area = std::fabs(area) * overlap.firstArea;
    overlap.weights = {Share<0>(centre), Share<1>(centre), Share<2>(centre)};
    return true;
}
