// The marks that vehicles leave on walls whose material takes them. They are posted as events, so that other
// players and replays show them, too.
#pragma once

#include <array>

#include "game/vehicleslot.h"

class WallMarks {
  public:
    // Adds one contact of this pass: its place, the wall's normal, and the impulse in N s along it.
    void Add(const VehicleSlot& slot, const Vec3& place, const Vec3& normal, float impulse);
    void Post(float now);  // at the end of the pass, the strongest of each vehicle

  private:
    struct Touch {
        Vec3 place, normal;
        float impulse = 0;
    };
    std::array<Touch, VehicleSlot::count> touches;
    std::array<Vec3, VehicleSlot::count> lastPlaces;
};
