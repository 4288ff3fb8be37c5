// Turns the lengths of frames into whole steps of a fixed rate, so that no time is lost or gained.
//
//     clock.Run(seconds, 2400, [&] { StepOnce(1 / 2400.0); });
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "foundation/timer.h"

// The work of one frame. Whoever asked for more than a frame can bear must be able to take it back.
class FrameWork {
  public:
    bool HasTimeLeft() const { return watch.GetElapsed() < longest; }

  private:
    static constexpr double longest = 0.5;  // s
    Stopwatch watch;
};

struct StepClock {
    double time = 0;  // s; steps begin at 0

    // What the frame has no time for is left out, here and in `time`.
    template <class Step>
    void Run(double seconds, double stepsPerSecond, Step step) {
        const FrameWork work;
        int64_t steps = Advance(seconds, stepsPerSecond);
        for (; steps > 0 && work.HasTimeLeft(); --steps) step();
        time -= double(steps) / stepsPerSecond;
    }

    // Gives the number of steps that fall into these seconds.
    [[nodiscard]] int64_t Advance(double seconds, double stepsPerSecond) {
        const double start = std::max(time, 0.0);
        time += seconds;
        if (time <= 0) return 0;
        return std::max<int64_t>(std::llrint(stepsPerSecond * time) - std::llrint(stepsPerSecond * start), 0);
    }
};
