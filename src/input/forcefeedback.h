// Force-feedback effects.
#pragma once

class ForceFeedback {
  public:
    void Step();  // simulation thread, every step, also while paused
    void ResetEffects();
};

inline ForceFeedback* forceFeedback = nullptr;
