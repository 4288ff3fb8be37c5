// Turns the lengths of frames into whole steps of a fixed rate, so that no time is lost or gained.
//
//     clock.Run(seconds, 2400, [&] { StepOnce(1 / 2400.0); });
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "foundation/timer.h"

// Limits the work of one frame, so that the program still answers a person who has asked for too much.
class FrameWork {
  public:
    bool HasTimeLeft() const { return watch.GetElapsed() < longest; }

  private:
    static constexpr double longest = 0.5;  // s
    Stopwatch watch;
};

struct StepClock {
    double time = 0;  // s; steps begin at 0

    // Steps that the frame has no time for are left out, and `time` does not count them.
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
