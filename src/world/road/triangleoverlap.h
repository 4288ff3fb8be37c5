// How much two triangles in one plane overlap, and how near to each corner of the first.
#pragma once

#include <array>

struct PlanePoint {
    float x = 0, y = 0;
};
using PlaneTriangle = std::array<PlanePoint, 3>;

struct TriangleOverlap {
    float firstArea = 0, area = 0;   // twice that of the first triangle, and of the overlap
    std::array<float, 3> weights{};  // at the corners of the first triangle; they add up to 1
};

[[nodiscard]] inline float GetSignedTwiceArea(const PlaneTriangle& t) {
    return (t[1].x - t[0].x) * (t[2].y - t[0].y) - (t[1].y - t[0].y) * (t[2].x - t[0].x);
}

// False when they share no area.
[[nodiscard]] bool TriangleOverlapWeights(const PlaneTriangle& first, const PlaneTriangle& second,
                                          TriangleOverlap& overlap);
