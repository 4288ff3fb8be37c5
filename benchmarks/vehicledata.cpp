// Loading a car's files, and the tyre's slip curve that every wheel evaluates in every step.
#include <numeric>

#include "platform/system.h"
#include "support/figure.h"
#include "tyre/tiremanager.h"
#include "vehicledata/definition/vehicledefinition.h"

// Times the reading of a car's tyre and vehicle files from the example content, and the evaluation
// of one slip curve. The curve belongs to the first brand held by tireManager, a state that both
// parts share: evaluateCurve needs a brand file to have been loaded, and readCar leaves one
// loaded.
int main() {
    const std::string folder =
        platform::ProgramPath(KELVANE_SOURCE_DIR "/example/content/Forgeyard/Vehicles/Wren/");
    const auto readCar = [&](benchmark::State& state) {
        for (auto _ : state) {
            tireManager.Clear();
            tireManager.LoadBrandFile(folder + "wren.tbc");
            GarageSetup setup;
            VehicleDefinition car;
            if (!car.Read(folder + "wren.hdv", setup) || car.Mass <= 0)
                state.SkipWithError("the car was not read");
        }
    };
    const auto evaluateCurve = [&](benchmark::State& state) {
        const TireSlipCurve& curve = tireManager.GetBrandAt(0)->curves[0];
        std::array<double, 64> slips;
        // 37 and 64 share no factor, so the slips 0 to 0.315 each come once, in a jumbled order:
        // 0, 37, 10, 47 and so on, times 0.005.
        for (size_t i = 0; i < slips.size(); ++i) slips[i] = double(i * 37 % 64) * 0.005;
        size_t i = 0;
        for (auto _ : state) benchmark::DoNotOptimize(curve.Evaluate(slips[i++ % slips.size()], 0.11));
    };
    return RunFigures(
        {{.room = "vehicledata", .name = "read a car's files", .unit = "ms", .aim = 5, .run = readCar},
         {.room = "tyre", .name = "evaluate a slip curve", .unit = "ns", .aim = 20, .run = evaluateCurve}});
}
