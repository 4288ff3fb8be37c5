// The ground under a tyre or the floor of a vehicle that is drawn.
#pragma once

#include "collision/trackheight.h"
#include "world/specialfx.h"

inline constexpr double tyreRange = 0.1, floorRange = 0.3;  // m that the ground may lie higher

struct GroundUnder {
    const TerrainMaterial* surface = nullptr;  // null: there is no ground
    float height = 0;
    Vec3 normal;
};

inline GroundUnder FindGroundUnder(const Vec3& point, double range) {
    const GroundHit hit = QueryTrackGroundHeight(Vec3d(point), range);
    if (!hit || hit.triangle->surface >= specialFX->materials.size()) return {};
    return {&specialFX->materials[hit.triangle->surface], float(hit.height), Vec3(hit.normal)};
}
