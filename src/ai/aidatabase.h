// The track's path data for the AI drivers.
#pragma once

#include "foundation/engineerror.h"

class Vehicle;

class AIDatabase : public GameComponent {
  public:
    void Init();
    void InitLocationWaypoints();  // after the terrain has been loaded
    void Restart();
    void Post();
    float FuelUse = 0;  // the track's factor of the fuel for a lap, from its path file

    void UpdateSurfaceFactors(Vehicle&);  // simulation thread, every eighth step
};

inline AIDatabase* aiDatabase = nullptr;
