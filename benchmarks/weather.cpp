// What weather and road add to a simulation step of a full field in the rain.
#include "world/weather/weather.h"

#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "support/allocations.h"
#include "support/figure.h"
#include "support/race.h"
#include "support/steptimes.h"
#include "world/sky/weathergfx.h"
#include "world/weather/weatherschedule.h"

namespace {

struct Costs {
    StepTimes times{20 * Game::stepsPerSecond};
    double frameAllocations = 0;
};

// The game does not time its parts. So the weather of every step is run once more here, and timed. The road's
// step is timed here, too, and left out of the game's step.
void RaceInTheRain(Costs& costs) {
    constexpr int cars = 104, roadPass = 8, roadPhases = 50;
    Session session;
    playerFile->mode[grandPrixMode].weather.SetClamped(WeatherSetting::scripted);
    weatherSchedule.lists.fill({{.Sky = 8, .RainChange = 100, .RainDensity = 1, .Temperature = 15}});
    StartRace(session, cars);
    session.Run(20);
    if (GetPhysicsWeather().GetRainDensity() == 0) throw std::runtime_error("it does not rain");

    for (size_t i = 0; i < costs.times.size(); ++i) {
        const int step = game->GetStepCounter();
        costs.times.Take(i, [&] {
            weather->SampleStep(session.Time());
            if (step % roadPass == 0) weather->GriplineStep(session.Time(), step / roadPass % roadPhases);
            weather->UpdateStep();
        });

        weather->gfx->switches.griplineSystem = false;
        physicsThread->RunStepNow();
        weather->gfx->switches.griplineSystem = true;
        if (int(i) % session.stepsPerFrame != 0) continue;
        game->RunPass();
        const int64_t allocations = CountAllocations();
        weather->UpdateFrame();
        weather->UpdateSkyAndRain();
        costs.frameAllocations += double(CountAllocations() - allocations);
    }
}

Costs RaceTwice() {
    Costs costs;
    RaceInTheRain(costs), RaceInTheRain(costs);
    return costs;
}

}  // namespace

int main() {
    constexpr auto race = Once<RaceTwice>;
    return RunFigures({
        {"weather", "weather and road in a step, 104 cars in the rain", "ms", 0.05, false,
         [] { return race().times.GetMean(); }},
        {"weather", "the slowest of those steps", "ms", 1, false, [] { return race().times.GetLongest(); }},
        {"weather", "allocations in its steady frames", "", 0, false, [] { return race().frameAllocations; }},
    });
}
