// The prototype car on Larkfield: what a step of its model costs.
#include "game/game.h"
#include "support/allocations.h"
#include "support/figure.h"
#include "support/prototypesession.h"
#include "support/race.h"
#include "support/testinput.h"

namespace {

void MeasureStep(benchmark::State& state, AdvancedVehicleModelBase& model) {
    for (auto _ : state) model.Step(game->GetSimTime(), true);
}

double CountStepAllocations(AdvancedVehicleModelBase& model) {
    return AllocationsOf([&] {
        for (int i = 0; i < 2000; ++i) model.Step(game->GetSimTime(), true);
    });
}

}  // namespace

// The car drives in tight circles, with throttle, brakes and steering all at work.
int main() {
    PrototypeSession session;
    LoadOrThrow(session);
    session.PutOnGrid();
    TestWheel wheel;
    session.beforeStep = [&] { wheel.Drive(1, 0.3, 0.04); };
    session.Run(1);
    AdvancedVehicleModelBase& model = *session.Car().model;
    return RunFigures({
        {"prototype", "a step of the prototype car", "ms", 0.25, false,
         [&](benchmark::State& state) { MeasureStep(state, model); }, 2000},
        {"prototype", "allocations in 2,000 steps", "", 0, false,
         [&] { return CountStepAllocations(model); }},
    });
}
