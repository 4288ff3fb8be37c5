// Figures: benchmarks that know what they aim at. Each prints one line: room, name, value, unit, aim,
// "ok" or "short"; the program ends with 1 when one falls short.
#pragma once

#include <benchmark/benchmark.h>

#include <functional>
#include <string>
#include <variant>

struct SpeedFigure {
    // The value is the CPU time of one iteration, unless the loop stores another in
    // `state.counters["value"]`.
    using Loop = std::function<void(benchmark::State&)>;
    using Measurement = std::function<double()>;  // gives the value itself

    std::string room;
    std::string name;
    std::string unit;  // "ns", "us", "ms" or "s" for a loop's time
    double aim;
    bool more = false;  // true: the value should be at least the aim, else at most
    std::variant<Loop, Measurement> run;
    int iterations = 0;  // of a loop; 0: as many as the library finds useful
};

// The result of a run that several figures share, or that is too long to be made five times.
template <auto run, auto... arguments>
const auto& Once() {
    static const auto result = run(arguments...);
    return result;
}

// Runs the figures, five times each, and prints the medians. Return its result from main.
// BENCHMARK_FILTER=REGEX in the environment picks figures by their names.
int RunFigures(const std::vector<SpeedFigure>& figures);
