// The driver's glances: by the look keys, into the corner with the steering, and along the way of a slide.
#pragma once

#include "foundation/vector.h"

class VehicleGraphics;

struct HeadLook {
    Vec3 angles;  // rad: up, to the right, rolled

    // The angles that the driver wants now. With `freeLook` the camera's turning keys do not count, since
    // free look uses them.
    [[nodiscard]] static Vec3 GetWanted(const VehicleGraphics* vehicle, bool freeLook);
    void MoveToward(const Vec3& wanted, float time);
};

// An angle in rad for a velocity in the vehicle's axes. It grows with small slides and is 0 when going
// backwards.
[[nodiscard]] float GetDriftAngle(const Vec3& velocity);
