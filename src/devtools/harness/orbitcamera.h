// The camera of the test tools: it circles a point, worked with Ctrl and the keypad, or with the mouse.
#pragma once

#include <cstdint>

#include "foundation/vector.h"

class MouseState;
class View;

class OrbitCamera {
  public:
    float distance = 7.5f;            // m
    float pitch = -0.1f, yaw = 0.3f;  // rad
    float zoom = 1;                   // rad, the vertical field of view
    Vec3 offset;                      // subtracted from the point that the camera circles

    explicit OrbitCamera(const MouseState& mouse);

    // `amount` is the frame's length in seconds, less for fine work.
    void TurnByKeys(float amount);
    void PanByKeys(float amount);
    void FollowMouse(MouseState& mouse, float rate);
    void NextAxisView();  // each call looks along another of the six axis directions
    void Aim(View& view, const Vec3& focus) const;

  private:
    void Turn(float byPitch, float byYaw);

    int32_t mouseX, mouseY;  // the mouse's place in the previous frame
};

// Lines around the focus, a metre apart, in the planes that lie at every tenth metre. They fade with
// distance.
void DrawLattice(const Vec3& focus);
