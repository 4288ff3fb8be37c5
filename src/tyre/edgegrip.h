// The grip of a tyre that stands on its edge.
#pragma once

#include <algorithm>

// The share of its grip that a leaning tyre keeps, by the cosine of the angle at which it leans. With full
// grip a car that leans in a slide would trip over its wheels.
[[nodiscard]] constexpr double GetEdgeGrip(double uprightness) {
    constexpr double flat = 0.97, loss = 8, least = 0.3;  // full grip up to 14 degrees, least from 28
    return std::clamp(1 - (flat - uprightness) * loss, least, 1.0);
}
