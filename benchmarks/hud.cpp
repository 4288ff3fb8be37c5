// What the whole display costs the processor in a frame of a full field, with the standings and the labels
// on. The graphics driver does nothing here.
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "support/allocations.h"
#include "support/figure.h"
#include "support/idledriver.h"
#include "support/race.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

void DrawDisplays(Session& session) {
    session.Car().graphics->UpdateCockpitDisplay();
    onScreen->DrawFrame();
}

void LoadField(Session& session) {
    session.SetUpRace(103, 10);
    playerFile->displayVehicleLabels.SetClamped(3);
    LoadOrThrow(session);
    SetMFDMode(MfdPage::standings);
    ShowRaceHudPage(true);
    for (int i = 0; i < 3; ++i) DrawDisplays(session);
    MakeDriverIdle();
}

}  // namespace

int main() {
    Session session(1, {}, Session::inSmallWindow);
    LoadField(session);
    const auto drawFrames = [](benchmark::State& state) {
        for (auto _ : state) onScreen->DrawFrame();
    };
    return RunFigures({
        {"hud", "the display of 104 cars, a frame", "ms", 0.5, false, drawFrames},
        {"hud", "allocations in it and in the cockpit's", "", 0, false,
         [&] { return AllocationsOf([&] { DrawDisplays(session); }); }},
    });
}
