// How a frame meets the running simulation. What it decides, it decides between two steps, in a few short
// stretches; what it draws, it draws from copies while the steps go on.
#pragma once

#include "game/game.h"
#include "game/physicsthread.h"

// Main thread. Holds the game lock and the step lock for a stretch of the frame. Other than a `StepLock` it
// does not promise that no step comes in between: see `FrameUnlock`.
class FrameLock {
  public:
    FrameLock();
    ~FrameLock();

  private:
    const GameLock gameLock;
    const bool outermost;
};

// Lets the steps go on while the main thread waits for the screen, the clock or a person, also when a
// dialogue's own loop has got here from within a `FrameLock`. The caller holds no component's lock.
class FrameUnlock {
  public:
    FrameUnlock();
    FrameUnlock(const FrameUnlock&) = delete;
    ~FrameUnlock();

  private:
    const bool wasHeld;
};

// A copy of what the function reads of the simulation.
template <class Function>
[[nodiscard]] auto ReadBetweenSteps(Function read) {
    const StepLock lock;
    return read();
}
