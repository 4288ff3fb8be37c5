// The driver's glances: by the look keys, into the corner with the steering, and to the side in a slide.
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

// By how much a vehicle with this velocity (in its own axes) slides to the left, in rad. Beyond 10 degrees
// the value falls again, to 0 when going backwards, and below 10 m/s it is smaller.
[[nodiscard]] float GetDriftAngle(const Vec3& velocity);
