// How large something looks.
#pragma once

#include "foundation/vector.h"

class View;

// About the share of the view's height that a sphere takes; 0 behind the eye.
[[nodiscard]] float ProjectedSizeFactor(const Vec3& centre, const View& view, float radius);
