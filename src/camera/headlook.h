// The driver's glances: by the look keys, into the corner with the steering, and along the way of a slide.
#pragma once

#include "foundation/vector.h"

class VehicleGraphics;

struct HeadLook {
    Vec3 angles;  // rad: up, to the right, rolled

    // Free look takes the camera's turning keys for itself.
    [[nodiscard]] static Vec3 GetWanted(const VehicleGraphics* vehicle, bool freeLook);
    void MoveToward(const Vec3& wanted, float time);
};

// rad, for a velocity in the vehicle's axes. It grows with small slides and is gone when going backwards.
[[nodiscard]] float GetDriftAngle(const Vec3& velocity);
