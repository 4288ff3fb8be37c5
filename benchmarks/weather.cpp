// What weather and road add to a simulation step of a full field in the rain.
#include "world/weather/weather.h"

#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "support/allocations.h"
#include "support/figure.h"
#include "support/processortime.h"
#include "support/race.h"
#include "world/sky/weathergfx.h"
#include "world/weather/weatherschedule.h"

namespace {

struct Costs {
    double mean = 0, most = 0;  // ms
    double frameAllocations = 0;
};

// The game has no clock around its parts, so every step's weather is run once more, and timed. The road's
// step is run in place of the game's own.
Costs RaceInTheRain() {
    constexpr int cars = 104, steps = 20 * Game::stepsPerSecond, roadPass = 8, roadPhases = 50;
    Session session;
    playerFile->mode[grandPrixMode].weather.SetClamped(WeatherSetting::scripted);
    weatherSchedule.lists.fill({{.Sky = 8, .RainChange = 100, .RainDensity = 1, .Temperature = 15}});
    StartRace(session, cars);
    session.Run(20);
    if (GetPhysicsWeather().GetRainDensity() == 0) throw std::runtime_error("it does not rain");

    Costs costs;
    for (int i = 0; i < steps; ++i) {
        const int step = game->GetStepCounter();
        const double start = ReadThreadClock();
        weather->SampleStep(session.Time());
        if (step % roadPass == 0) weather->GriplineStep(session.Time(), step / roadPass % roadPhases);
        weather->UpdateStep();
        const double cost = (ReadThreadClock() - start) * 1e3;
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

}  // namespace

int main() {
    constexpr auto race = Once<RaceInTheRain>;
    return RunFigures({
        {"weather", "weather and road in a step, 104 cars in the rain", "ms", 0.05, false,
         [] { return race().mean; }},
        {"weather", "the slowest of those steps", "ms", 1, false, [] { return race().most; }},
        {"weather", "allocations in its steady frames", "", 0, false, [] { return race().frameAllocations; }},
    });
}
