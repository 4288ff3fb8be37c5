// The marks that vehicles leave on walls which take them, here, for other players and in the replay.
#pragma once

#include <array>

#include "game/vehicleslot.h"

class WallMarks {
  public:
    // One contact of this pass: where, the wall's normal, and N s along it.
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
