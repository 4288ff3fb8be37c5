// The simulation thread alone: it keeps its pace, and costs next to nothing by itself.
#include <thread>

#include "game/components.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "support/figure.h"
#include "support/processortime.h"

namespace {

// CPU time of the simulation thread while it paces empty steps for a second.
struct Pace {
    double stepsPerSecond, load;  // load: % of a core
};

Pace MeasurePace() {
    double cpuStart = 0, cpuEnd = 0;
    std::atomic<int> steps = 0;
    constexpr int wanted = Game::stepsPerSecond;
    double start = 0, end = 0;
    physicsThread->SetSteps([] {},
                            [&] {
                                const int step = steps++;
                                if (step == 0)
                                    cpuStart = ReadThreadClock(), start = platform::PerformanceTime();
                                if (step == wanted)
                                    cpuEnd = ReadThreadClock(), end = platform::PerformanceTime();
                            });
    physicsThread->Start();
    while (steps <= wanted) std::this_thread::sleep_for(std::chrono::milliseconds(5));
    physicsThread->SetSteps(nullptr, nullptr);
    physicsThread->Stop();
    return {wanted / (end - start), (cpuEnd - cpuStart) / (end - start) * 100};
}

}  // namespace

int main() {
    const Components components;
    return RunFigures({
        {"game", "simulation steps", "1/s", Game::stepsPerSecond - 1, true,
         [] { return Once<MeasurePace>().stepsPerSecond; }},
        {"game", "own load of the simulation thread", "% of a core", 2, false,
         [] { return MeasurePace().load; }},
    });
}
