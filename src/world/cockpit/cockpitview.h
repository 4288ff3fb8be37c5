// The driver's eye in the cockpit.
#pragma once

#include "foundation/vector.h"

class VehicleSlot;

// Moves the eye from its place in the vehicle, in m.
void ApplyEyePointOffset(VehicleSlot& slot, const Vec3& offset);
