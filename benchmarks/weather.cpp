// What weather and road add to a simulation step of a full field in the rain.
#include "world/weather/weather.h"

#include <ctime>
#include <stdexcept>

#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "support/allocations.h"
#include "support/figure.h"
#include "support/session.h"
#include "world/sky/weathergfx.h"
#include "world/weather/weatherschedule.h"

namespace {

double ReadThreadClock() {  // ms
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) * 1e-6;
}

struct Costs {
    double mean = 0, most = 0;  // ms
    double frameAllocations = 0;
};

// The game has no clock around its parts, so every step's weather is run once more, and timed. The road's
// step is run in place of the game's own.
Costs RaceInTheRain() {
    constexpr int cars = 104, steps = 20 * Game::stepsPerSecond, roadPass = 8, roadPhases = 50;
    Session session;
    session.SetUpRace(cars - 1, 10);
    playerFile->Current().weather.SetClamped(WeatherSetting::scripted);
    weatherSchedule.lists.fill({{.Sky = 8, .RainChange = 100, .RainDensity = 1, .Temperature = 15}});
    if (!session.Load()) throw std::runtime_error(session.ReadTrace());
    session.HandPlayerToAI();
    session.RunUntil([] { return game->GetSessionPhase() == SessionPhase::green; }, 60);
    session.Run(20);

    Costs costs;
    for (int i = 0; i < steps; ++i) {
        const int step = game->GetStepCounter();
        const double start = ReadThreadClock();
        weather->SampleStep(session.Time());
        if (step % roadPass == 0) weather->GriplineStep(session.Time(), step / roadPass % roadPhases);
        weather->UpdateStep();
        const double cost = ReadThreadClock() - start;
        costs.mean += cost / steps;
        costs.most = std::max(costs.most, cost);

        weather->gfx->switches.griplineSystem = false;
        physicsThread->RunStepNow();
        weather->gfx->switches.griplineSystem = true;
        if (i % session.stepsPerFrame != 0) continue;
        game->RunPass();
        const int64_t allocations = CountAllocations();
        weather->UpdateFrame();
        weather->UpdateSkyAndRain();
        costs.frameAllocations += double(CountAllocations() - allocations);
    }
    return costs;
}

const Costs& GetCosts() {
    static const Costs costs = RaceInTheRain();
    return costs;
}

template <double Costs::*value>
void Show(benchmark::State& state) {
    const double measured = GetCosts().*value;
    for (auto _ : state) state.counters["value"] = measured;
}

}  // namespace

int main() {
    return RunFigures({
        {"weather", "weather and road in a step, 104 cars in the rain", "ms", 0.05, false, Show<&Costs::mean>,
         1},
        {"weather", "the slowest of those steps", "ms", 1, false, Show<&Costs::most>, 1},
        {"weather", "allocations in its steady frames", "", 0, false, Show<&Costs::frameAllocations>, 1},
    });
}
