/*
 * Compares a sphere's diameter with the height that the view covers at the sphere's depth.
 */
#include "world/vehiclegraphics/sizeinview.h"

#include <algorithm>

#include "scene/view.h"

float ProjectedSizeFactor(const Vec3& centre, const View& view, float radius) {
    const float depth = TransformPoint(centre, view.transform.matrix).z, angle = view.vFov;
    if (depth <= -radius) return 0;
    // angle + angle³ / 12 is the start of the series for 2 tan(angle / 2).
    return 2 * radius / (std::max(depth, 1e-9f) * (angle + angle * angle * angle / 12));
}
