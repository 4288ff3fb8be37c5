// The player's car on a track of 200,000 triangles: what a simulation step costs, on average and at its
// worst, and how long the car takes to load.
#include <cmath>

#include "../tests/collision/terrain.h"
#include "../tests/support/testcar.h"
#include "game/components.h"
#include "support/allocations.h"
#include "support/figure.h"
#include "support/steptimes.h"

namespace {

// The car drives in circles over gentle hills, up and down the gears.
class Lap {
  public:
    // The driving aids are set in the global playerFile, so they stay in force after this lap is
    // gone.
    explicit Lap(bool slipCurves) : car(slipCurves) {
        playerFile->shiftMode.SetClamped(3);
        playerFile->autoClutch.SetClamped(1);
        car.model.ApplyDriverAids();
        car.Place({0, 0.2, 0});
        car.model.SetVelocity({0, 0, -20});
    }
    // Steering swings between 0.10 and 0.22 and never changes sides, which keeps the car circling.
    // The pedals follow a wave of twice the frequency: at -0.5 the car coasts, since the throttle
    // needs more than -0.3 and the brake less than -0.6. The inputs depend on car.time alone, so
    // laps can be repeated step by step.
    void Step() {
        const double phase = car.time * 0.4;
        car.controls.steering = 0.16f + 0.06f * float(std::sin(phase));
        car.controls.throttle = std::sin(phase * 2) > -0.3 ? 0.7f : 0.f;
        car.controls.brake = std::sin(phase * 2) < -0.6 ? 0.5f : 0.f;
        car.Step();
    }
    TestCar car;
};

double GentleHills(double x, double z) { return 0.8 * std::sin(x * 0.02) * std::cos(z * 0.025); }

template <bool slipCurves>
void MeasureStep(benchmark::State& state) {
    Lap lap(slipCurves);
    // Steps after the start are left untimed, so that the figure shows a car already under way.
    for (int i = 0; i < 400; ++i) lap.Step();
    for (auto _ : state) lap.Step();
    // Without this check, steps with a broken state would still yield a time that looks valid.
    if (!lap.car.model.GetVelocity().IsFinite()) state.SkipWithError("the car has exploded");
}

struct Spread {
    StepTimes times;
    double allocations = 0;
};

// Drives the same lap twice from a new car, so that step i does the same work in both runs. If it
// takes 0.30 ms and then 0.09 ms, Take keeps 0.09. Allocations add up over both runs; building the
// car and the first 400 steps are not counted.
Spread MeasureSpread(bool slipCurves) {
    Spread spread{StepTimes(slipCurves ? 100000 : 20000)};
    for (int run = 0; run < 2; ++run) {
        Lap lap(slipCurves);
        for (int i = 0; i < 400; ++i) lap.Step();
        spread.allocations += AllocationsOf([&] {
            for (size_t i = 0; i < spread.times.size(); ++i) spread.times.Take(i, [&] { lap.Step(); });
        });
    }
    return spread;
}

void MeasureLoad(benchmark::State& state) {
    for (auto _ : state)
        if (!TestCar().built) state.SkipWithError("the car was not built");
}

}  // namespace

int main() {
    // Declared first and so destroyed last, after all that main builds below.
    const Components components;
    TriangleMeshBuilder builder;
    AddTerrain(builder, 317, 4, GentleHills);
    MakeGround(TrackCollisionMesh, builder);
    LayAsphalt();
    // These are functions, not results: the first figure to call one makes the long measurement,
    // and later figures and repetitions read the same Spread.
    constexpr auto onCurves = Once<MeasureSpread, true>, onRings = Once<MeasureSpread, false>;
    return RunFigures({
        {"vehicle", "a step of the player's car", "ms", 0.1, false, MeasureStep<true>, 20000},
        {"vehicle", "99.9 % of 100,000 steps", "ms", 0.2, false, [] { return onCurves().times.GetSlow(); }},
        {"vehicle", "the longest of them", "ms", 2.5, false, [] { return onCurves().times.GetLongest(); }},
        {"vehicle", "allocations in 100,000 steps", "", 0, false, [] { return onCurves().allocations; }},
        {"vehicle", "a step on rigid-ring tyres", "ms", 0.25, false, MeasureStep<false>, 4000},
        {"vehicle", "99.9 % of 20,000 such steps", "ms", 1, false, [] { return onRings().times.GetSlow(); }},
        {"vehicle", "allocations in them", "", 0, false, [] { return onRings().allocations; }},
        {"vehicle", "load the car", "ms", 50, false, MeasureLoad},
    });
}
