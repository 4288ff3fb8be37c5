// Force feedback: the player's car as forces, springs, jolts and rumble on the game controllers.
#pragma once

#include <memory>
#include <optional>

#include "foundation/vector.h"
#include "platform/rect.h"

class ForceFeedback {
  public:
    void Step();  // simulation thread, every step, also while paused
    void ResetEffects();
    void ReleaseEffects();
    float GetResetInterval() const;  // s between regular resets, 0 for none
    // What hits the player's car from outside, in the world's frame: N, and N m about its centre of mass.
    void AddExternalForce(const Vec3d& force, const Vec3d& torque);
};

inline ForceFeedback* forceFeedback = nullptr;
