// The one question that nearly everybody asks of the track.
#pragma once

#include "collision/mesh/collisionmesh.h"

// As `CollisionMesh::QueryHeight` on the track.
[[nodiscard]] inline GroundHit QueryTrackGroundHeight(const Vec3d& point, double range) {
    return TrackCollisionMesh.QueryHeight(point, range);
}
