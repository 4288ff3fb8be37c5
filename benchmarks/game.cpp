// The simulation thread alone: it keeps its pace, and costs next to nothing by itself.
#include <filesystem>
#include <thread>

#include "game/components.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "support/figure.h"

#include <ctime>

namespace {

// CPU time of the simulation thread while it paces empty steps for a second.
struct Pace {
    double stepsPerSecond, load;  // load: % of a core
};

Pace MeasurePace() {
    clockid_t threadClock = 0;
    double cpuStart = 0, cpuEnd = 0;
    const auto readClock = [&] {
        timespec time{};
        clock_gettime(threadClock, &time);
        return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
    };
    std::atomic<int> steps = 0;
    constexpr int wanted = Game::stepsPerSecond;
    double start = 0, end = 0;
    physicsThread->SetSteps([] {},
                            [&] {
                                const int step = steps++;
                                threadClock = CLOCK_THREAD_CPUTIME_ID;
                                if (step == 0) cpuStart = readClock(), start = platform::PerformanceTime();
                                if (step == wanted) cpuEnd = readClock(), end = platform::PerformanceTime();
                            });
    physicsThread->Start();
    while (steps <= wanted) std::this_thread::sleep_for(std::chrono::milliseconds(5));
    physicsThread->SetSteps(nullptr, nullptr);
    physicsThread->Stop();
    return {wanted / (end - start), (cpuEnd - cpuStart) / (end - start) * 100};
}

void MeasureStepRate(benchmark::State& state) {
    for (auto _ : state) state.counters["value"] = MeasurePace().stepsPerSecond;
}
void MeasureOwnLoad(benchmark::State& state) {
    for (auto _ : state) state.counters["value"] = MeasurePace().load;
}

}  // namespace

int main() {
    const Components components;
    return RunFigures({
        {"game", "simulation steps", "1/s", Game::stepsPerSecond - 1, true, MeasureStepRate, 1},
        {"game", "own load of the simulation thread", "% of a core", 2, false, MeasureOwnLoad, 1},
    });
}
