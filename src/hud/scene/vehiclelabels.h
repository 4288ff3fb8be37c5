// Names at the top of the picture, each with a pointer down to its car. `DrawVehicleLabels` is in onscreen.h.
#pragma once

#include "foundation/boundedlist.h"
#include "foundation/vector.h"
#include "game/vehicleslot.h"

class View;

struct VehicleLabel {
    const VehicleSlot* vehicle = nullptr;
    bool followed = false;  // by the viewed vehicle, which must stay behind it
    float distance = 0;     // m from the camera
    int screenX = 0;
    Vec3 anchor;  // just above the car
};
using VehicleLabels = BoundedList<VehicleLabel, VehicleSlot::count>;

// Labels for all cars that could have one in this view. The followed car comes first, then the nearest ones.
[[nodiscard]] VehicleLabels CollectVehicleLabels(const View& view);
[[nodiscard]] int32_t GetVehicleLabelsBit();  // the bit of "Display Vehicle Labels" for this session
[[nodiscard]] bool IsSeatingShown();          // whether the upper left corner tells who sits in the car
