// What the main thread does for a frame of a race: poses, cameras, mirror, shadows and the scene, with the
// graphics driver's functions doing nothing.
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "support/allocations.h"
#include "support/figure.h"
#include "support/idledriver.h"
#include "support/session.h"

namespace {

// From the cockpit, at the back of the grid: all cars are in view.
struct Grid {
    Session session{1, {}, Session::inSmallWindow};

    Grid() {
        constexpr int cars = 20;
        session.SetUpRace(cars - 1, 3);
        playerFile->startingPos.current = cars;
        playerFile->activeSleepTime.current = playerFile->inactiveSleepTime.current = -1;
        if (!session.Load()) throw std::runtime_error(session.ReadTrace());
        session.Run(0.2);
        MakeDriverIdle();
    }
};

void DrawFrame(benchmark::State& state) {
    for (auto _ : state) game->RunPass();
}

void MeasureAllocations(benchmark::State& state, Session& session) {
    for (auto _ : state) {
        const int64_t before = CountAllocations();
        session.Run(0.1);
        state.counters["value"] = double(CountAllocations() - before);
    }
}

}  // namespace

int main() {
    Grid grid;
    return RunFigures({
        {.room = "world", .name = "a frame with 20 cars", .unit = "ms", .aim = 2, .run = DrawFrame},
        {.room = "world",
         .name = "allocations in steady steps and frames",
         .unit = "",
         .aim = 0,
         .run = [&](benchmark::State& state) { MeasureAllocations(state, grid.session); },
         .iterations = 3},
    });
}
