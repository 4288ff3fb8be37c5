// The height of the track's ground at a point, for those who need nothing else of its mesh.
#pragma once

#include "collision/mesh/collisionmesh.h"

// As `CollisionMesh::QueryHeight` on the track.
[[nodiscard]] inline GroundHit QueryTrackGroundHeight(const Vec3d& point, double range) {
    return TrackCollisionMesh.QueryHeight(point, range);
}
