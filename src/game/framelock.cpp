#include "game/framelock.h"

#include <optional>

namespace {
// Beside it the main thread may hold `StepLock`s of its own, which stay.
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
