// The sounds of vehicles that hit something. Simulation thread.
#pragma once

#include <array>

#include "game/vehicleslot.h"

class ImpactSounds {
  public:
    // Adds one contact of this pass: the first `SoundSlot` for what the vehicle has hit, and the impulse in N
    // s along the normal.
    void Add(const VehicleSlot& slot, int32_t sound, float impulse);
    void Post(double now);  // at the end of the pass

  private:
    struct Impact {
        float impulse = 0, largest = 0;  // N s: of all contacts, and of the strongest, which gives the sound
        int32_t sound = 0;
    };
    struct Heard {
        double time = 0;  // s
        float force = 0;  // 0 to 1
    };
    std::array<Impact, VehicleSlot::count> impacts;
    std::array<Heard, VehicleSlot::count> lastHeard;
};
