// How far the player has turned and moved the view away from its camera, with mouse and keys.
#pragma once

#include <cstdint>

#include "foundation/vector.h"

class FreeLook {
  public:
    static constexpr float usualFov = 1.309f;  // rad; the mouse turns a narrower lens more slowly

    struct Axis {
        float rate = 0;   // rad/s
        float angle = 0;  // rad
    };
    Axis pitch, yaw, roll;
    Vec3 offset;                     // m
    int32_t mouseX = 0, mouseY = 0;  // pixels, as the mouse counted them at the last frame

    void ClearAngles() { pitch = yaw = roll = {}; }
    // Turns the view for a frame of `seconds`, in which the mouse has moved by `mouseRight` and `mouseDown`
    // pixels.
    void Turn(float mouseRight, float mouseDown, float horizontalFov, float seconds);
    void Move(const Matrix33& rotation, float seconds);
};

// What the "Cam Move" controls say while free look is off, where a head tracker drives them: m to the
// right, down and forward.
[[nodiscard]] Vec3 GetHeadTrackingOffset();
