// What keeps a trackside camera from standing quite still.
#pragma once

#include "foundation/vector.h"

struct CameraShake {
    Vec3 angles;  // rad, added to the camera's
    Vec3 rates;   // rad/s

    void ShakeKick(float time, float amount);  // a jolt; 1 for one fast vehicle right beside it
    void ShakeWander(float time);              // an unsteady hand that always comes back
};
