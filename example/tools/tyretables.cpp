// tyretables [FILE.tgm]: analyses the construction in a tyre file and writes its lookup data into it. Without
// a file it works through the built-in construction. That takes minutes to hours, so no build runs it.
//
// Partial results and reports are left in the working folder.
#include <cstdio>
#include <ctime>

#include "tyre/quasistatic/quasistatictiremodel.h"

namespace {

// The time step that the model finds can be too long for a soft tyre: a mesh that blows up starts again with
// a shorter one.
bool RunJob(QuasiStaticTireModel& model, uint32_t job) {
    constexpr int mostSteps = 5'000'000;
    while (!model.GenerateLookupJob(job)) {
        if (model.solver.stepCounter > mostSteps || model.solver.timeStepMultiplier < 0.01) return false;
        if (std::isnan(model.ConvergencePercent()) || model.generation.job != job) {
            model.solver.timeStepMultiplier *= 0.7;
            model.generation.job.reset();
        }
    }
    return true;
}

}  // namespace

int main(int count, char** arguments) {
    const char* const path = count > 1 ? arguments[1] : nullptr;
    QuasiStaticTireModel model(!path);
    model.analyse = true;
    if (path && !(model.ReadFile(path) && model.results.AllocateData())) {
        std::fprintf(stderr, "Could not read %s\n", path);
        return 1;
    }
    std::printf("%zu points, %.2f kg, steps of %.3g s\n", model.points.size(), model.results.TotalMass,
                model.solver.timeStep);
    for (uint32_t job = 0; job < model.LookupJobCount(); ++job) {
        if (!RunJob(model, job)) {
            std::fprintf(stderr, "The tyre finds no rest in job %u; its file stays as it was\n", job + 1);
            return 1;
        }
        std::printf("job %u of %u: %d steps, %.1f s so far\n", job + 1, model.LookupJobCount(),
                    model.solver.stepCounter + 1, double(std::clock()) / CLOCKS_PER_SEC);
        std::fflush(stdout);
    }
    if (!path || model.WriteFile(path, true)) return 0;
    std::fprintf(stderr, "Could not write %s\n", path);
    return 1;
}
