/*
 * Turns a list of figures into runs of the benchmark library and judges each median against its
 * aim. RunFigures registers the list and hands the results to a FigureReporter, which finds a
 * run's figure by its name, prints the line and gathers the verdict that becomes the exit code.
 * Names must therefore be unique within a list. The list must also outlive the runs, since the
 * reporter and the registered loops point into it.
 */
#include "support/figure.h"

#include <algorithm>
#include <cstdio>

namespace {

double UnitsPerSecond(const std::string& unit) {
    if (unit == "ns") return 1e9;
    if (unit == "us") return 1e6;
    if (unit == "ms") return 1e3;
    return 1;
}

// Why a measurement was given up; empty when it was not. Newer versions of the library name it otherwise.
std::string GetFailure(const auto& run) {
    // The type of run is a template parameter, so the branch that names a member this library
    // version lacks is discarded, not compiled.
    if constexpr (requires { run.error_occurred; })
        return run.error_occurred ? run.error_message : "";
    else
        return run.skipped ? run.skip_message : "";
}

// Prints a figure's line when its median arrives.
class FigureReporter : public benchmark::BenchmarkReporter {
  public:
    explicit FigureReporter(const std::vector<SpeedFigure>& list) : figures(list) {}
    bool ReportContext(const Context&) override { return true; }
    void ReportRuns(const std::vector<Run>& runs) override {
        for (const Run& run : runs) {
            if (const std::string failure = GetFailure(run); !failure.empty()) {
                std::printf("%s: %s\n", run.benchmark_name().c_str(), failure.c_str());
                allReached = false;
            }
            if (run.run_type == Run::RT_Aggregate && run.aggregate_name == "median") Report(run);
        }
    }
    bool allReached = true;

  private:
    void Report(const Run& run) {
        const SpeedFigure& figure =
            *std::ranges::find(figures, run.run_name.function_name, &SpeedFigure::name);
        const auto counter = run.counters.find("value");
        // A stored value is taken as it is. Otherwise the time per iteration goes from the run's
        // unit to seconds and then to the figure's: 2,500,000 ns / 1e9 * 1e3 = 2.5 ms.
        const double value = counter != run.counters.end()
                                 ? counter->second.value
                                 : run.GetAdjustedCPUTime() /
                                       benchmark::GetTimeUnitMultiplier(run.time_unit) *
                                       UnitsPerSecond(figure.unit);
        const bool reached = figure.more ? value >= figure.aim : value <= figure.aim;
        allReached = allReached && reached;
        std::printf("%-12s %-52s %12.4g %-10s %s %-8g %s\n", figure.room.c_str(), figure.name.c_str(), value,
                    figure.unit.c_str(), figure.more ? ">=" : "<=", figure.aim, reached ? "ok" : "short");
        std::fflush(stdout);
    }
    const std::vector<SpeedFigure>& figures;
};

benchmark::internal::Benchmark* Register(const SpeedFigure& figure) {
    // A measurement is called just once per repetition, and its result travels to the reporter as
    // the counter "value". The loop keeps a pointer into the figure, not a copy.
    if (const auto* measure = std::get_if<SpeedFigure::Measurement>(&figure.run)) {
        const auto loop = [measure](benchmark::State& state) {
            for (auto _ : state) state.counters["value"] = (*measure)();
        };
        return benchmark::RegisterBenchmark(figure.name.c_str(), loop)->Iterations(1);
    }
    constexpr double shortestRun = 0.1;  // s
    auto* const loop =
        benchmark::RegisterBenchmark(figure.name.c_str(), std::get<SpeedFigure::Loop>(figure.run));
    return figure.iterations > 0 ? loop->Iterations(figure.iterations) : loop->MinTime(shortestRun);
}

}  // namespace

int RunFigures(const std::vector<SpeedFigure>& figures) {
    for (const SpeedFigure& figure : figures) Register(figure)->Repetitions(5)->ReportAggregatesOnly();
    FigureReporter reporter(figures);
    benchmark::RunSpecifiedBenchmarks(&reporter);
    return reporter.allReached ? 0 : 1;
}
