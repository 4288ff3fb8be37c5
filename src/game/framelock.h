// How the main thread makes a frame while the simulation runs. The parts of a frame that read or change the
// game's state are short and run between two steps. Drawing works from copies while the steps go on.
#pragma once

#include "game/game.h"
#include "game/physicsthread.h"

// Main thread. Holds the game lock and the step lock for a part of the frame. Unlike a `StepLock` it does not
// promise that no step runs while it lives: a `FrameUnlock` in a called function lets steps run.
class FrameLock {
  public:
    FrameLock();
    ~FrameLock();

  private:
    const GameLock gameLock;
    const bool outermost;
};

// Lets the steps go on while the main thread waits for the screen, the clock or a person. Works also within a
// `FrameLock`, as in the loop of a dialogue that was opened there. The caller holds no component's lock.
class FrameUnlock {
  public:
    FrameUnlock();
    FrameUnlock(const FrameUnlock&) = delete;
    ~FrameUnlock();

  private:
    const bool wasHeld;
};

// Calls the function between two steps, and returns its copy of what it has read of the simulation.
template <class Function>
[[nodiscard]] auto ReadBetweenSteps(Function read) {
    const StepLock lock;
    return read();
}
