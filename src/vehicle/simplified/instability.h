// Watches over a car without a physics model: its values may become undefined.
#pragma once

#include "vehicle/vehicle.h"

bool IsStateSound(const Vehicle& car);
void RestoreSoundState(Vehicle& car, const Vehicle::Pose& before);
