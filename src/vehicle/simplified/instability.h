// Watches over a car without a physics model: its state may become NaN, infinite or absurdly fast.
#pragma once

#include "vehicle/vehicle.h"

bool IsStateSound(const Vehicle& car);
void RestoreSoundState(Vehicle& car, const Vehicle::Pose& before);
