#include "world/road/triangleoverlap.h"

#include <cmath>
#include <limits>

namespace {

// A point by its barycentric coordinates in both triangles; corner 0 has what is left of 1.
struct Corner {
    float first1, first2, second1, second2;

    std::array<float, 3> InFirst() const { return {1 - first1 - first2, first1, first2}; }
    std::array<float, 3> InSecond() const { return {1 - second1 - second2, second1, second2}; }
    Corner Towards(const Corner& to, float t) const {
        return {first1 + (to.first1 - first1) * t, first2 + (to.first2 - first2) * t,
                second1 + (to.second1 - second1) * t, second2 + (to.second2 - second2) * t};
    }
};

struct Outline {
    std::array<Corner, 10> corners;  // six, but for rounding, and one to write ahead
    size_t count = 0;
};

template <size_t edge>
bool IsBeyond(const Outline& triangle) {
    const auto outside = [&](size_t k) { return triangle.corners[k].InFirst()[edge] <= 0; };
    return outside(0) & outside(1) & outside(2);
}

// Keeps what lies within the edge opposite to that corner of the first triangle. Which corners stay is as
// good as random, so all are written and only counted when they do: that is much quicker than asking first.
template <size_t edge>
void Cut(const Outline& from, Outline& to) {
    size_t count = 0;
    for (size_t k = 0, before = from.count - 1; k < from.count; before = k++) {
        const Corner &start = from.corners[before], &end = from.corners[k];
        const float startDepth = start.InFirst()[edge], endDepth = end.InFirst()[edge];
        to.corners[count] = start.Towards(end, startDepth / (startDepth - endDepth));
        count += (startDepth < 0) != (endDepth < 0);
        to.corners[count] = end;
        count += !(endDepth < 0);
    }
    to.count = count;
}

// The corner that comes first around the centre, from straight below it. The edges are those of the first
// triangle from its corner 0.
size_t FindFanStart(const Outline& outline, const PlanePoint& edge1, const PlanePoint& edge2) {
    float centre1 = 0, centre2 = 0;
    for (size_t k = 0; k < outline.count; ++k)
        centre1 += outline.corners[k].first1, centre2 += outline.corners[k].first2;
    centre1 /= float(outline.count), centre2 /= float(outline.count);

    size_t start = 0;
    float least = 2;
    for (size_t k = 0; k < outline.count; ++k) {
        const float along1 = outline.corners[k].first1 - centre1,
                    along2 = outline.corners[k].first2 - centre2;
        const float dx = along1 * edge1.x + along2 * edge2.x, dy = along1 * edge1.y + along2 * edge2.y;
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

    Outline rest, outline;
    for (size_t k = 0; k < 3; ++k) {
        const PlanePoint p = fromOrigin(second[k]);
        rest.corners[rest.count++] = {(p.x * edge2.y - p.y * edge2.x) / firstArea,
                                      (edge1.x * p.y - edge1.y * p.x) / firstArea, float(k == 1),
                                      float(k == 2)};
    }
    if (IsBeyond<0>(rest) | IsBeyond<1>(rest) | IsBeyond<2>(rest)) return false;
    Cut<0>(rest, outline), Cut<1>(outline, rest), Cut<2>(rest, outline);
    if (outline.count < 3) return false;

    // Each triangle of a fan over the outline gives a third of its area to its corners.
    std::array<float, 10> thirds{};
    float share = 0;  // of the first triangle
    const auto next = [&](size_t k) { return k + 1 == outline.count ? 0 : k + 1; };
    const size_t start = FindFanStart(outline, edge1, edge2);
    for (size_t near = next(start), far = next(near); far != start; near = far, far = next(far)) {
        const Corner &a = outline.corners[start], &b = outline.corners[near], &c = outline.corners[far];
        const float area = std::fabs(
            GetSignedTwiceArea({{{a.first1, a.first2}, {b.first1, b.first2}, {c.first1, c.first2}}}));
        share += area;
        thirds[start] += area, thirds[near] += area, thirds[far] += area;
    }
    if (!(share > 0)) return false;

    overlap.area = share * overlap.firstArea;
    const float scale = 1 / (3 * share);
    for (size_t k = 0; k < outline.count; ++k) {
        const auto inFirst = outline.corners[k].InFirst(), inSecond = outline.corners[k].InSecond();
        const auto addRow = [&](size_t i) {
            const float weight = thirds[k] * scale * inFirst[i];
            auto& row = overlap.weights[i];
            row[0] += weight * inSecond[0], row[1] += weight * inSecond[1], row[2] += weight * inSecond[2];
        };
        addRow(0), addRow(1), addRow(2);
    }
    return true;
}
