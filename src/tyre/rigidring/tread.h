// The tread of the realtime tyre: bristles at 72 angles in 7 strips, and the ground that one of them stands
// on.
#pragma once

#include <array>
#include <cfloat>
#include <cstdint>

#include "foundation/vector.h"
#include "tyre/rigidring/lateralzones.h"

class CollisionMesh;
struct CollisionTriangle;
struct TerrainMaterial;

// The point (x, y) of the profile lies at (x, y sine, y cosine) in the ring's frame.
struct RingAngle {
    double sine, cosine;
};
extern const std::array<RingAngle, ringAngles> ringAngleTable;

// What lies on the road at a place, each from 0 to 1.
struct RoadCondition {
    double groove = 0, marbles = 0, dampness = 0, standingWater = 0;
    double temperature = tyre_physics::airTemperature;  // K
};

// A triangle of the track, prepared for asking it often. Without a triangle it stands for plain ground with a
// grip of 1, as wet as the weather.
class RoadPatch {
  public:
    void Set(const CollisionMesh* mesh, const CollisionTriangle* triangle);
    const TerrainMaterial& GetTerrain() const { return FindTerrain(surface); }
    RoadCondition GetCondition(const Vec3d& point) const;

    static const TerrainMaterial& FindTerrain(uint32_t surface);

  private:
    const CollisionTriangle* source = nullptr;
    uint32_t surface = UINT32_MAX;
    bool hasCells = false;
    std::array<uint32_t, 3> cells{};  // the cells of the weather's road map at the triangle's corners
    // The weights of the second and third corner at a point, worked out from its distance in x and z to the
    // first.
    double originX = 0, originZ = 0;
    double secondByX = 0, secondByZ = 0, thirdByX = 0, thirdByZ = 0;
};

struct TreadElement {
    enum State : uint8_t { inAir, sticking, sliding };
    static constexpr double notFound = -FLT_MAX;

    uint8_t angle = 0, strip = 0;
    State state = inAir;
    bool listed = false;  // among the tyre's contacts

    // --- of the last search for contacts ---
    double penetration = notFound;  // m
    Vec3d normal{0, 1, 0};          // of the ground's plane
    double planeOffset = notFound;  // m along the normal
    RoadPatch road;

    // --- of the last step ---
    Vec3d anchor;                                    // where the bristle's tip is, in the world
    double lateralSlide = 0, longitudinalSlide = 0;  // m/s, while it slides
};
