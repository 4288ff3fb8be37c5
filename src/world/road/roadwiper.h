// What vehicles do to the road: each lays groove in its path, clears that of water and marbles, and throws
// marbles to one side.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "collision/mesh/collisionmesh.h"
#include "world/road/triangleoverlap.h"

class RoadValues;

// Where a vehicle was when it last wiped the road.
struct VehicleTrail {
    std::optional<Vec3> position;
    Vec3 side;  // horizontal, across its way: of unit length, or zero when it has no direction
};

class RoadWiper {
  public:
    using Footprint =
        std::array<Vec3, 4>;  // the corners of a path: its two earlier ones, then the later ones

    explicit RoadWiper(const CollisionMesh& trackGround);
    void WipeVehicle(RoadValues& values, VehicleTrail& trail, const Vec3& position, const Vec3& velocity);
    const auto& GetLatestFootprints() const { return footprints; }

  private:
    struct Stroke;
    // All that wiping needs of a triangle, in one place.
    struct Patch {
        PlaneTriangle corners;
        std::array<uint32_t, 3> cells{CollisionVertex::noCell};  // `noCell` when the triangle is no road
        std::array<float, 3> angles{};
    };

    void Remember(const Footprint& footprint);
    static bool WipePatch(RoadValues& values, const Patch& patch, const Stroke& stroke);

    const CollisionMesh& ground;
    std::vector<Patch> patches;            // for each of the ground's triangles
    std::array<Footprint, 10> footprints;  // the latest ones, in a ring; shown to makers of tracks
    size_t nextFootprint = 0;
};
