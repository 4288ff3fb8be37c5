// How the paths feel for the track: its height, its surfaces and what stands in the way.
#pragma once

#include "collision/mesh/collisionmesh.h"
#include "foundation/vector.h"

constexpr Vec3 straightUp{0, 1, 0};
constexpr Vec3 Level(const Vec3& v) { return {v.x, 0, v.z}; }

// Ground more than `range` m above the point is not seen.
[[nodiscard]] GroundHit ProbeGround(const Vec3& point, float range);

constexpr float farthestWall = 30;
// m that a probe `height` above the ground gets from the start, until something blocks it or the ground ends.
[[nodiscard]] float MeasureFreeDistance(const Vec3& start, const Vec3& direction, float height,
                                        float limit = farthestWall);
