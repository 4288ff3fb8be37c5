// The ground under a vehicle's points.
#pragma once

#include <optional>

#include "foundation/vector.h"

struct TerrainMaterial;

struct GroundPoint {
    double height = 0;  // m, with the surface's bumps
    Vec3d normal;       // unit, upwards
    const TerrainMaterial* surface = nullptr;
};
// Under the point, or above it by less than the range (m). None where the track has no ground.
[[nodiscard]] std::optional<GroundPoint> FindGround(const Vec3d& point, double range);
