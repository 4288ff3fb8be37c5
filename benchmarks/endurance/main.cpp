// Starts the long run that the command line names, and returns 1 when a demand of it has failed.
#include <malloc.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <fstream>

#include "endurance.h"
#include "foundation/text.h"

namespace {

// Picks a run from this table by its name, gives it the count from the command line or the usual
// one, and turns the demands that failed along the way into the exit code; the runs also take
// their resource figures from here.
constexpr struct {
    std::string_view name;
    int usualCount;
    void (*run)(int count);
} runs[] = {
    {"day", 24, RaceThroughTheDay},
    {"sessions", 20, LoadSessionsInARow},
    {"kills", 300, KillWhileSaving},
};

bool failed = false;

// For the folder of open files this includes the one the iterator itself opens, equally at each
// measurement, so comparisons hold.
int CountEntries(const char* folder) {
    return int(std::distance(std::filesystem::directory_iterator(folder), {}));
}

}  // namespace

void Demand(bool holds, const std::string& claim) {
    std::printf("%-7s%s\n", holds ? "ok" : "FAILED", claim.c_str());
    // Only noted, so the run goes on to its other demands.
    failed = failed || !holds;
}

Resources Resources::Measure() {
    constexpr double megabyte = 1 << 20;
    double pages = 0, residentPages = 0;
    std::ifstream("/proc/self/statm") >> pages >> residentPages;
    // Large blocks are mapped outside the arenas and counted apart, hence the sum.
    const struct mallinfo2 heap = mallinfo2();
    return {residentPages * getpagesize() / megabyte, double(heap.uordblks + heap.hblkhd) / megabyte,
            CountEntries("/proc/self/fd"), CountEntries("/proc/self/task")};
}

std::string Resources::Describe() const {
    return FormatText("%.1f MB resident, %.2f MB heap, %d files, %d threads", resident, heap, files, threads);
}

int main(int argc, char** argv) {
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    for (const auto& [name, usualCount, run] : runs) {
        const int count = argc > 2 ? std::atoi(argv[2]) : usualCount;
        // Text that is no number becomes 0 and leads to the usage message.
        if (argc < 2 || argv[1] != name || count <= 0) continue;
        run(count);
        return failed;
    }
    std::fputs("usage: endure day [HOURS] | sessions [COUNT] | kills [COUNT]\n", stderr);
    return 2;
}
