// The ground under a vehicle's points.
#pragma once

#include <optional>

#include "foundation/vector.h"

struct CollisionTriangle;
struct TerrainMaterial;

struct GroundPoint {
    double height = 0;  // m, with the surface's bumps
    Vec3d normal;       // unit, upwards
    const TerrainMaterial* surface = nullptr;
    const CollisionTriangle* triangle = nullptr;
};
// Finds the ground under a point, or above it by less than the range (m). None where the track has no ground.
[[nodiscard]] std::optional<GroundPoint> FindGround(const Vec3d& point, double range);

// What lies on the road, 0 to 1.
struct RoadState {
    double groove = 0, marbles = 0;  // rubber that sticks to the road, and loose bits that roll
    double water = 0;
};
// Ground that is not road, such as the grass beside it, has no rubber on it and is as wet as the weather
// makes it.
[[nodiscard]] RoadState FindRoadState(const CollisionTriangle& triangle);
