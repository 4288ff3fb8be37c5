// What rain and sun do to the road: rain wets it under the open sky and washes the groove away, and it dries,
// faster where the sun stands on it. Every vertex has its turn once a second.
#pragma once

#include "world/road/roadshade.h"

class CollisionMesh;
class RoadValues;

class RoadWeathering {
  public:
    static constexpr int phases = 50;

    RoadWeathering(RoadShade roadShade, const CollisionMesh& ground);
    // Changes the vertices that have their turn in this phase. Rain from 0 to 1, the time in s after
    // midnight.
    void Step(RoadValues& values, int phase, float rainDensity, float timeOfDay) const;

  private:
    RoadShade shade;
    std::vector<uint32_t> normals;  // packed
};
