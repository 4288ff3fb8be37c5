// Turns the lengths of frames into whole steps of a fixed rate, so that no time is lost or gained.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

struct StepClock {
    double time = 0;  // s; steps begin at 0

    // Gives the number of steps that fall into these seconds.
    [[nodiscard]] int64_t Advance(double seconds, double stepsPerSecond) {
        const double start = std::max(time, 0.0);
        time += seconds;
        if (time <= 0) return 0;
        return std::max<int64_t>(std::llrint(stepsPerSecond * time) - std::llrint(stepsPerSecond * start), 0);
    }
};
