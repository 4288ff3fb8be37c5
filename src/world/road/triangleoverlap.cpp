#include "world/road/triangleoverlap.h"

#include <cmath>
#include <limits>

namespace {

using Shares = std::array<float, 3>;  // barycentric coordinates
using CornerShares = std::array<Shares, 3>;

constexpr size_t next[] = {1, 2, 0}, previous[] = {2, 0, 1};

CornerShares FindShares(const PlaneTriangle& corners, const PlaneTriangle& within, float twiceArea) {
    CornerShares shares;
    const float scale = 1 / twiceArea;
    for (size_t k = 0; k < 3; ++k)
        for (size_t i = 0; i < 3; ++i)
            shares[k][i] = GetSignedTwiceArea({corners[k], within[next[i]], within[previous[i]]}) * scale;
    return shares;
}

bool AreBeyondOneEdge(const CornerShares& shares) {
    for (size_t i = 0; i < 3; ++i)
        if (shares[0][i] <= 0 && shares[1][i] <= 0 && shares[2][i] <= 0) return true;
    return false;
}

bool IsInside(const Shares& s) { return !std::signbit(s[0]) && !std::signbit(s[1]) && !std::signbit(s[2]); }

Shares AtCorner(size_t k) { return {float(k == 0), float(k == 1), float(k == 2)}; }

Shares Between(const Shares& from, const Shares& to, float t) {
    return {from[0] + (to[0] - from[0]) * t, from[1] + (to[1] - from[1]) * t,
            from[2] + (to[2] - from[2]) * t};
}

// The outline of the overlap.
class Outline {
  public:
    void Add(const PlanePoint& place, const Shares& inFirst, const Shares& inSecond) {
        corners[count++] = {place.x, place.y, 0, inFirst, inSecond};
    }
    bool IsPolygon() const { return count >= 3; }

    void SortAroundCentre() {
        PlanePoint centre;
        for (size_t k = 0; k < count; ++k) centre.x += corners[k].x, centre.y += corners[k].y;
        centre.x /= float(count), centre.y /= float(count);
        for (size_t k = 0; k < count; ++k) {
            const float dx = corners[k].x - centre.x, dy = corners[k].y - centre.y;
            const float rise = std::fabs(dy) + std::numeric_limits<float>::min();
            corners[k].bearing = dx >= 0 ? 2 - dy / (rise + dx) : dy / (rise - dx);
            for (size_t at = k; at > 0 && corners[at].bearing < corners[at - 1].bearing; --at)
                std::swap(corners[at], corners[at - 1]);
        }
    }

    // Over a fan of triangles from the first corner.
    void Sum(TriangleOverlap& overlap) const {
        const Corner& a = corners[0];
        for (size_t k = 1; k + 1 < count; ++k) {
            const Corner &b = corners[k], &c = corners[k + 1];
            const float area = std::fabs(GetSignedTwiceArea({{{a.x, a.y}, {b.x, b.y}, {c.x, c.y}}}));
            overlap.area += area;
            for (size_t i = 0; i < 3; ++i)
                for (size_t j = 0; j < 3; ++j)
                    overlap.weights[i][j] += area / 3 *
                                             (a.inFirst[i] * a.inSecond[j] + b.inFirst[i] * b.inSecond[j] +
                                              c.inFirst[i] * c.inSecond[j]);
        }
    }

  private:
    struct Corner {
        float x, y;
        float bearing;  // grows with the angle around the centre
        Shares inFirst, inSecond;
    };
    std::array<Corner, 3 + 3 + 9> corners;  // of both triangles, and where their edges cross
    size_t count = 0;
};

void AddCrossings(Outline& outline, const PlaneTriangle& second, const CornerShares& inFirst) {
    for (size_t j = 0; j < 3; ++j) {
        const Shares &from = inFirst[j], &to = inFirst[next[j]];
        const PlanePoint &start = second[j], &end = second[next[j]];
        for (size_t i = 0; i < 3; ++i) {
            if (std::signbit(from[i]) == std::signbit(to[i]) || from[i] == to[i]) continue;
            const float t = from[i] / (from[i] - to[i]);
            const Shares shares = Between(from, to, t);
            if (shares[next[i]] > 0 && shares[next[i]] < 1)
                outline.Add({start.x + (end.x - start.x) * t, start.y + (end.y - start.y) * t}, shares,
                            Between(AtCorner(j), AtCorner(next[j]), t));
        }
    }
}

}  // namespace

bool TriangleOverlapWeights(const PlaneTriangle& first, const PlaneTriangle& second,
                            TriangleOverlap& overlap) {
    // Far from the origin floats would be too coarse.
    PlaneTriangle a, b;
    for (size_t k = 0; k < 3; ++k) {
        a[k] = {first[k].x - first[0].x, first[k].y - first[0].y};
        b[k] = {second[k].x - first[0].x, second[k].y - first[0].y};
    }
    const float areaA = GetSignedTwiceArea(a), areaB = GetSignedTwiceArea(b);
    overlap = {.firstArea = std::fabs(areaA)};
    if (areaA == 0 || areaB == 0) return false;

    const CornerShares inFirst = FindShares(b, a, areaA);
    if (AreBeyondOneEdge(inFirst)) return false;
    const CornerShares inSecond = FindShares(a, b, areaB);
    if (AreBeyondOneEdge(inSecond)) return false;

    Outline outline;
    for (size_t k = 0; k < 3; ++k) {
        if (IsInside(inSecond[k])) outline.Add(a[k], AtCorner(k), inSecond[k]);
        if (IsInside(inFirst[k])) outline.Add(b[k], inFirst[k], AtCorner(k));
    }
    AddCrossings(outline, b, inFirst);
    if (!outline.IsPolygon()) return false;
    outline.SortAroundCentre();
    outline.Sum(overlap);
    if (!(overlap.area > 0)) return false;
    for (auto& row : overlap.weights)
        for (float& weight : row) weight /= overlap.area;
    return true;
}
