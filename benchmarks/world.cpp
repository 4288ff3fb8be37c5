// What the main thread does for a frame of a race: poses, cameras, mirror, shadows and the scene, with the
// graphics driver's functions doing nothing.
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "scene/scene.h"
#include "support/allocations.h"
#include "support/figure.h"
#include "support/idledriver.h"
#include "support/race.h"
#include "vehicle/vehicle.h"
#include "world/effects/effectsclock.h"
#include "world/effects/reaction.h"
#include "world/specialfx.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"

namespace {

// The view from the cockpit of the last car on the grid: all others are in view.
struct Grid {
    Session session{1, {}, Session::inSmallWindow};

    Grid() {
        constexpr int cars = 20;
        session.SetUpRace(cars - 1, 3);
        playerFile->startingPos.current = cars;
        playerFile->activeSleepTime.current = playerFile->inactiveSleepTime.current = -1;
        LoadOrThrow(session);
        session.Run(0.2);
        MakeDriverIdle();
    }
};

void DrawFrame(benchmark::State& state) {
    for (auto _ : state) game->RunPass();
}

// Moves and draws smoke particles, spread along the grid so that the cars push them about.
void MoveParticles(benchmark::State& state, Session& session) {
    Reaction smoke;
    smoke.type = RT_TIRESMOKE, smoke.particleCount = 10000, smoke.growth = {1, 1, 1};
    smoke.description = specialFX->whiteSmoke->description;
    smoke.CreateParticles(99, false);
    const VehicleGraphics& car = *session.Car().graphics;
    for (int i = 0; i < smoke.particleCount; ++i)
        smoke.EmitAt({GetEffectsTime() - 1,
                      car.ToWorld({0, 0, float(i) * 0.1f - 500}),
                      {},
                      1,
                      ReactionParticle::everyVehicle},
                     Reaction::onGround);
    View& view = *vidMan->trackScene->FindView("MAINVIEW");
    for (auto _ : state) {
        smoke.Update();
        smoke.system->Render(view);
    }
    smoke.Release();
}

}  // namespace

int main() {
    Grid grid;
    return RunFigures({
        {"world", "a frame with 20 cars", "ms", 2, false, DrawFrame},
        {"world", "10,000 particles in a frame", "ms", 1, false,
         [&](benchmark::State& state) { MoveParticles(state, grid.session); }},
        {"world", "allocations in steady steps and frames", "", 0, false,
         [&] { return AllocationsOf([&] { grid.session.Run(0.1); }); }},
    });
}
