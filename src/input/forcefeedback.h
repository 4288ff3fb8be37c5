// Force-feedback effects.
#pragma once

class ForceFeedback {
  public:
    void Step();  // simulation thread, every step, also while paused
    void ResetEffects();
    float GetResetInterval() const;  // s between regular resets, 0 for none
};

inline ForceFeedback* forceFeedback = nullptr;
