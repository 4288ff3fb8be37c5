#include "world/road/triangleoverlap.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

namespace {

// A point by its barycentric coordinates in both triangles; corner 0 has what is left of 1. The processor
// works on the four at once.
using Corner = float __attribute__((vector_size(16)));
constexpr int first1 = 0, first2 = 1, second1 = 2, second2 = 3;

template <size_t corner>
float InFirst(const Corner& point) {
    return corner == 0 ? 1 - point[first1] - point[first2] : corner == 1 ? point[first1] : point[first2];
}

struct Outline {
    Corner corners[10];  // six, but for rounding, and one to write ahead
    size_t count = 0;
};

template <size_t edge>
bool IsBeyond(const Outline& triangle) {
    const auto outside = [&](size_t k) { return InFirst<edge>(triangle.corners[k]) <= 0; };
    return outside(0) & outside(1) & outside(2);
}

// Keeps what lies within the edge opposite to that corner of the first triangle. Which corners stay is as
// good as random, so all are written and only counted when they do: that is much quicker than asking first.
template <size_t edge>
void Cut(Outline& outline) {
    bool crossed = false;
    for (const Corner& corner : std::span(outline.corners, outline.count))
        crossed |= InFirst<edge>(corner) < 0;
    if (!crossed) return;

    const Outline from = outline;
    size_t count = 0;
    Corner start = from.corners[std::max<size_t>(from.count, 1) - 1];
    float startDepth = InFirst<edge>(start);
    for (const Corner& end : std::span(from.corners, from.count)) {
        const float endDepth = InFirst<edge>(end);
        outline.corners[count] = start + (end - start) * (startDepth / (startDepth - endDepth));
        count += (startDepth < 0) != (endDepth < 0);
        outline.corners[count] = end;
        count += !(endDepth < 0);
        start = end, startDepth = endDepth;
    }
    outline.count = count;
}

// The corner that comes first around the centre, from straight below it. The edges are those of the first
// triangle from its corner 0.
size_t FindFanStart(const Outline& outline, const PlanePoint& edge1, const PlanePoint& edge2) {
    Corner centre{};
    for (size_t k = 0; k < outline.count; ++k) centre += outline.corners[k];
    centre /= float(outline.count);

    size_t start = 0;
    float least = 2;
    for (size_t k = 0; k < outline.count; ++k) {
        const Corner along = outline.corners[k] - centre;
        const float dx = along[first1] * edge1.x + along[first2] * edge2.x;
        const float dy = along[first1] * edge1.y + along[first2] * edge2.y;
        const float rise = dy / (std::fabs(dy) + std::fabs(dx) + std::numeric_limits<float>::min());
        const float bearing = rise + 3 * float(dx >= 0);  // one always lies left of the centre
        start = bearing < least ? k : start;
        least = bearing < least ? bearing : least;
    }
    return start;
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
    for (size_t k = 0; k < 3; ++k) {
        const PlanePoint p = fromOrigin(second[k]);
        outline.corners[outline.count++] =
            Corner{(p.x * edge2.y - p.y * edge2.x) / firstArea, (edge1.x * p.y - edge1.y * p.x) / firstArea,
                   float(k == 1), float(k == 2)};
    }
    if (IsBeyond<0>(outline) | IsBeyond<1>(outline) | IsBeyond<2>(outline)) return false;
    Cut<0>(outline), Cut<1>(outline), Cut<2>(outline);
    if (outline.count < 3) return false;

    // Each triangle of a fan over the outline gives a third of its area to its corners.
    std::array<float, 10> thirds{};
    float share = 0;  // of the first triangle
    const auto next = [&](size_t k) { return k + 1 == outline.count ? 0 : k + 1; };
    const size_t start = FindFanStart(outline, edge1, edge2);
    for (size_t near = next(start), far = next(near); far != start; near = far, far = next(far)) {
        const Corner &a = outline.corners[start], &b = outline.corners[near], &c = outline.corners[far];
        const float area = std::fabs(
            GetSignedTwiceArea({{{a[first1], a[first2]}, {b[first1], b[first2]}, {c[first1], c[first2]}}}));
        share += area;
        thirds[start] += area, thirds[near] += area, thirds[far] += area;
    }
    if (!(share > 0)) return false;

    overlap.area = share * overlap.firstArea;
    const float scale = 1 / (3 * share);
    Corner rows[3] = {};
    for (size_t k = 0; k < outline.count; ++k) {
        const Corner& point = outline.corners[k];
        const Corner inSecond{1 - point[second1] - point[second2], point[second1], point[second2], 0};
        const float weight = thirds[k] * scale;
        rows[0] += weight * InFirst<0>(point) * inSecond;
        rows[1] += weight * InFirst<1>(point) * inSecond;
        rows[2] += weight * InFirst<2>(point) * inSecond;
    }
    for (size_t i = 0; i < 3; ++i) overlap.weights[i] = {rows[i][0], rows[i][1], rows[i][2]};
    return true;
}
