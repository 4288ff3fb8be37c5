// The parts with which the authority computes how the road changes.
#pragma once

#include <array>

#include "game/vehicleslot.h"
#include "world/road/gripline.h"
#include "world/road/roadvalues.h"
#include "world/road/roadweathering.h"
#include "world/road/roadwiper.h"

struct Gripline::Simulation {
    RoadValues values;
    RoadWeathering weathering;
    RoadWiper wiper;
    std::array<VehicleTrail, VehicleSlot::safetyCar + 1> trails{};
};
