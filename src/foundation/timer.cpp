#include "foundation/timer.h"

#include <array>

namespace {

struct EngineTimer {
    FrameTimer clock;
    Stopwatch laps;
    double lastLap = 0;
};
std::array<EngineTimer, 3> engineTimers;

EngineTimer* FindTimer(int n) {
    return n >= 0 && n < int(engineTimers.size()) ? &engineTimers[size_t(n)] : nullptr;
}

}  // namespace

void RestartEngineTimer(int n) {
    if (EngineTimer* timer = FindTimer(n)) timer->clock.Restart(true);
}
double GetEngineTimerTime(int n) {
    const EngineTimer* timer = FindTimer(n);
    return timer ? timer->clock.GetTime() : 0;
}
double GetEngineTimerLap(int n) {
    EngineTimer* timer = FindTimer(n);
    return timer ? timer->lastLap = timer->laps.Lap() : 0;
}
double GetEngineTimerStep(int n) {
    const EngineTimer* timer = FindTimer(n);
    return timer ? timer->lastLap : 0;
}
