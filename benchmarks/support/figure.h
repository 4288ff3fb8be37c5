// Figures: benchmarks that know what they aim at. Each prints one line: room, name, value, unit, aim,
// "ok" or "short"; the program ends with 1 when one falls short.
#pragma once

#include <benchmark/benchmark.h>

#include <functional>
#include <string>

// The measured value is the CPU time of one iteration in this unit, unless the benchmark stores one of its
// own in `state.counters["value"]` (then `unit` is only its name).
struct Figure {
    std::string room;
    std::string name;
    std::string unit;  // "ns", "us", "ms" or "s" for times
    double aim;
    bool more = false;  // true: the value should be at least the aim, else at most
    std::function<void(benchmark::State&)> run;
    int iterations = 0;  // 0: as many as the library finds useful
};

// Runs the figures, five times each, and prints the medians. To be returned from main.
int RunFigures(const std::vector<Figure>& figures);
