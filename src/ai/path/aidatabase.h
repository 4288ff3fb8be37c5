// The track's path data for the AI drivers.
#pragma once

#include "foundation/engineerror.h"
#include "foundation/vector.h"

class Vehicle;
struct Waypoint;

class AIDatabase : public GameComponent {
  public:
    void Init();
    void InitLocationWaypoints();  // after the terrain has been loaded
    void Restart();
    void Post();
    float FuelUse = 0;  // the track's factor of the fuel for a lap, from its path file

    // The hint is the last answer, or none. None without a path.
    const Waypoint* FindNearestWaypoint(const Vec3& position, const Waypoint* hint) const;

    void UpdateSurfaceFactors(Vehicle&);  // simulation thread, every eighth step
};

inline AIDatabase* aiDatabase = nullptr;
