// Loading a tyre file, and the analysis that makes one. The tyre's step is measured on the car.
#include "../tests/support/examplecar.h"
#include "game/components.h"
#include "support/figure.h"
#include "tyre/quasistatic/quasistatictiremodel.h"
#include "tyre/rigidring/rigidringtire.h"

namespace {

void MeasureLoad(benchmark::State& state) {
    RigidRingTire tire;
    for (auto _ : state) tire.LoadFromFile(nullptr, ExampleCarFile("wren_front.tgm"), 0.3, 1, 1, 140000, 350);
    if (!tire.IsLoaded()) state.SkipWithError("the tyre was not loaded");
}

// The whole analysis has 48 jobs and takes 20 minutes, too long for here (`tyretables` without a file runs
// it). Nearly all of that time goes to more than half a million steps like this one.
void MeasureRelaxation(benchmark::State& state) {
    QuasiStaticTireModel model(true);
    for (auto _ : state) model.RelaxStep(false, false);
}

}  // namespace

int main() {
    const Components components;
    return RunFigures({
        {"tyre", "load a tyre file", "ms", 50, false, MeasureLoad},
        {"tyre", "a step of the built-in construction's analysis", "ms", 3, false, MeasureRelaxation, 128},
    });
}
