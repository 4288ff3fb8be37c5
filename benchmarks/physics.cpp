// One stage of the articulated model under the player's car, six of which make a step.
#include "physics/model.h"
#include "platform/system.h"
#include "support/figure.h"

namespace {

void SolveStage(benchmark::State& state, bool fixedSolver) {
    pmModel car;
    const std::string path =
        platform::ProgramPath(KELVANE_SOURCE_DIR "/example/content/Forgeyard/Vehicles/Wren/wren.pm");
    // A model without the fixed solver is refused in both cases, so that the two figures compare
    // solvers on the same car.
    if (car.Load(path) != 0 || !car.HasFixedSolver()) {
        state.SkipWithError("the example car's model doesn't fit");
        return;
    }
    if (!fixedSolver) car.Build(false);
    for (auto _ : state) {
        // The forces are cleared first, or the push below would add to those of the last pass. The
        // model is not reset, so each pass goes on from the state that the last one left.
        car.ClearForces();
        car.bodies[0].force = {0, 100, 0};
        car.Solve();
        car.ApplyConstraintForces();
        // A sixth of a step of 2.5 ms, about 0.42 ms.
        car.StepSemiImplicit(0.0025 / 6);
    }
}

}  // namespace

int main() {
    return RunFigures({
        {"physics", "car stage, fixed-pattern solver", "us", 10, false,
         [](benchmark::State& state) { SolveStage(state, true); }},
        {"physics", "car stage, general solver", "us", 25, false,
         [](benchmark::State& state) { SolveStage(state, false); }},
    });
}
