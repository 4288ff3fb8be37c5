// The prototype car on Larkfield: what a step of its model costs.
#include "support/allocations.h"
#include "support/figure.h"
#include "support/prototypesession.h"
#include "support/race.h"
#include "support/testinput.h"

namespace {

// In tight circles, with throttle, brakes and steering all at work.
void DriveInCircles(const std::function<void(AdvancedVehicleModelBase&)>& measure) {
    PrototypeSession session;
    LoadOrThrow(session);
    session.PutOnGrid();
    TestWheel wheel;
    session.beforeStep = [&] { wheel.Drive(1, 0.3, 0.04); };
    session.Run(1);
    measure(*session.Car().model);
}

void MeasureStep(benchmark::State& state) {
    DriveInCircles([&](AdvancedVehicleModelBase& model) {
        for (auto _ : state) model.Step(model.GetSimTime(), true);
    });
}

void CountStepAllocations(benchmark::State& state) {
    DriveInCircles([&](AdvancedVehicleModelBase& model) {
        const int64_t before = CountAllocations();
        for (auto _ : state) model.Step(model.GetSimTime(), true);
        state.counters["value"] = double(CountAllocations() - before);
    });
}

}  // namespace

int main() {
    return RunFigures({
        {"prototype", "a step of the prototype car", "ms", 0.25, false, MeasureStep, 2000},
        {"prototype", "allocations in 2,000 steps", "", 0, false, CountStepAllocations, 2000},
    });
}
