// The grip of a tyre that stands on its edge.
#pragma once

#include <algorithm>

// The share that is left of it, by the cosine of the angle at which the tyre leans. With all of it a car that
// leans in a slide would trip over its wheels.
[[nodiscard]] constexpr double GetEdgeGrip(double uprightness) {
    constexpr double flat = 0.97, loss = 8, least = 0.3;  // to 14 degrees; from 28
    return std::clamp(1 - (flat - uprightness) * loss, least, 1.0);
}
