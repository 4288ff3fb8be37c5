#include "vehicle/ground.h"

#include "collision/ground.h"
#include "world/specialfx.h"

std::optional<GroundPoint> FindGround(const Vec3d& point, double range) {
    const GroundHit hit = QueryTrackGroundHeight(point, range);
    if (!hit) return {};
    GroundPoint ground{hit.height, hit.normal, nullptr, {1, 1, 1}};
    const auto& materials = specialFX->materials;
    if (hit.triangle->surface < materials.size()) {
        ground.surface = &materials[hit.triangle->surface];
        ground.height += SampleSurfaceNoise(point.x, point.z, *ground.surface);
    }
    return ground;
}
