// How long the living road takes to set up. Its share of a step is among the weather's figures.
#include <ctime>
#include <stdexcept>

#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "support/figure.h"
#include "support/session.h"
#include "world/road/wetroad.h"
#include "world/sky/weathergfx.h"
#include "world/weather/weather.h"

namespace {

double ReadThreadClock() {  // s
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}

template <bool cached>
void MeasureSetup(benchmark::State& state) {
    Session session;
    if (!session.Load()) throw std::runtime_error(session.ReadTrace());
    weather->SetupGripline();  // the cache for the session's date
    for (auto _ : state) {
        if (!cached) DeleteFileForced(MakePath(Folder::log, "CBash\\Larkfield.rrshd"));
        const double start = ReadThreadClock();
        if (weather->gfx->wetRoad->Init() != 0) throw std::runtime_error(session.ReadTrace());
        weather->SetupGripline();
        state.counters["value"] = ReadThreadClock() - start;
    }
}

}  // namespace

int main() {
    return RunFigures({
        {"road", "set-up with its shadow cache", "s", 1, false, MeasureSetup<true>, 1},
        {"road", "set-up without it", "s", 1, false, MeasureSetup<false>, 1},
    });
}
