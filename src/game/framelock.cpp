#include "game/framelock.h"

#include <optional>

namespace {
// The step lock of the outermost `FrameLock`. A `FrameUnlock` releases only this one: `StepLock`s that the
// main thread has taken by itself stay.
std::optional<StepLock> heldByFrame;
}  // namespace

FrameLock::FrameLock() : outermost(!heldByFrame) {
    if (outermost) heldByFrame.emplace();
}

FrameLock::~FrameLock() {
    if (outermost) heldByFrame.reset();
}

FrameUnlock::FrameUnlock() : wasHeld(heldByFrame.has_value()) { heldByFrame.reset(); }

FrameUnlock::~FrameUnlock() {
    if (wasHeld) heldByFrame.emplace();
}
