// What the example's menus cost the processor: the program's start, and the slowest page's first frame. The
// graphics driver does nothing here.
#include <ctime>

#include "support/figure.h"
#include "support/gamemenus.h"
#include "support/idledriver.h"

namespace {

double GetThreadTime() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}

void Start(benchmark::State& state) {
    for (auto _ : state) {
        double laidOut = 0;
        const GameMenus menus({.prepare = [&](StartFolder&) { laidOut = GetThreadTime(); }, .window = true});
        state.counters["value"] = GetThreadTime() - laidOut;
    }
}

void EnterPages(benchmark::State& state) {
    GameMenus menus({.window = true});
    MakeDriverIdle();
    double slowest = 0;
    for (auto _ : state)
        for (const auto& layer : menus.Screens().layers) {
            if (layer->GetName().starts_with("SESSION")) continue;
            for (const auto& page : layer->pages) {
                const double before = GetThreadTime();
                menus.GoTo(page->GetName());
                slowest = std::max(slowest, GetThreadTime() - before);
            }
        }
    state.counters["value"] = slowest * 1000;
}

}  // namespace

int main() {
    return RunFigures({{.room = "screens",
                        .name = "from the start to the main menu",
                        .unit = "s",
                        .aim = 2,
                        .run = Start,
                        .iterations = 1},
                       {.room = "screens",
                        .name = "entering the slowest page",
                        .unit = "ms",
                        .aim = 50,
                        .run = EnterPages,
                        .iterations = 1}});
}
