// The ground under a vehicle's points.
#pragma once

#include <array>
#include <optional>

#include "foundation/vector.h"

struct TerrainMaterial;

struct GroundPoint {
    double height = 0;  // m, with the surface's bumps
    Vec3d normal;       // unit, upwards
    const TerrainMaterial* surface = nullptr;
    // Of the road's cells, 0 to 1: rubber, marbles, water. 1 where the track has none.
    std::array<double, 3> wetness{1, 1, 1};
};
// Under the point, or above it by less than the range (m). None where the track has no ground.
[[nodiscard]] std::optional<GroundPoint> FindGround(const Vec3d& point, double range);
