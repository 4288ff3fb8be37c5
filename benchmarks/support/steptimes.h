// What each step of a run costs, where the same run is made more than once. Of a step's times the least
// counts: the rest of the longer ones went to other work of the machine.
#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "support/processortime.h"

class StepTimes {
  public:
    explicit StepTimes(size_t steps) : times(steps, HUGE_VAL) {}
    size_t size() const { return times.size(); }

    template <class Work>
    void Take(size_t step, Work work) {
        const double time = TimeOf(work) * 1e3;
        times[step] = std::min(times[step], time);
        total += time, ++taken;
    }

    // Times in ms.
    double GetMean() const { return total / double(taken); }  // of all times, not of the least ones
    double GetLongest() const { return std::ranges::max(times); }
    double GetSlow() const {  // what 99.9 % of the steps stay under
        std::vector<double> sorted = times;
        std::ranges::sort(sorted);
        return sorted[sorted.size() * 999 / 1000];
    }

  private:
    std::vector<double> times;
    double total = 0;
    size_t taken = 0;
};
