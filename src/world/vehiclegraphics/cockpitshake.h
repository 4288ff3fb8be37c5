// Where the driver's eye is on his seat, and how the road and the engine shake what he sees.
#pragma once

#include "foundation/vector.h"

class VehicleGraphics;

struct Shake {
    Vec3 offset, rotation;
};
[[nodiscard]] Shake GetCockpitShake(const VehicleGraphics& graphics);
[[nodiscard]] Shake GetCarVibration(const VehicleGraphics& graphics);
[[nodiscard]] Vec3 GetSeatedEye(const VehicleGraphics& graphics);  // in the vehicle's axes
