// The input component's share of a simulation step.
#include "game/game.h"
#include "input/controller.h"
#include "input/forcefeedback.h"
#include "input/hwinput.h"
#include "support/allocations.h"
#include "support/dataroot.h"
#include "support/figure.h"

namespace {

// A sample with the throttle key down, the car's reading of it, and force feedback.
void StepInput(benchmark::State& state, bool countAllocations) {
    DataRoot root;
    controller->ApplyDefaultAssignments(Controller::keyboardSet);
    hwInput->Reinitialise();
    hwInput->keyboard.OnKeyMessage(ScanCode::a, true);
    double time = 0;
    const int64_t before = CountAllocations();
    for (auto _ : state) {
        hwInput->Sample(Game::stepLength, time += Game::stepLength);
        benchmark::DoNotOptimize(hwInput->ReadControlsAtTime(time, float(Game::stepLength)));
        forceFeedback->Step();
    }
    const int64_t allocations = CountAllocations() - before;
    if (countAllocations) state.counters["value"] = double(allocations);
}

}  // namespace

int main() {
    return RunFigures({
        {"input", "step", "us", 5, false, [](benchmark::State& state) { StepInput(state, false); }},
        {"input", "allocations in 1000 steps", "", 0, false,
         [](benchmark::State& state) { StepInput(state, true); }, 1000},
    });
}
