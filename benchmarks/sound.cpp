// What the sounds of a full field cost the main thread in a frame.
#include <stdexcept>

#include "game/dynman.h"
#include "game/game.h"
#include "sound/soundman.h"
#include "support/allocations.h"
#include "support/ears.h"
#include "support/figure.h"
#include "support/session.h"

namespace {

struct Frames {
    double cost = 0;  // ms
    double allocations = 0;
};

double ReadThreadClock() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) * 1e-6;
}

// The start, where all cars are near and fight for the voices.
Frames HearStart() {
    constexpr int frames = 500;
    const Ears ears;
    Session session;
    session.SetUpRace(VehicleSlot::fieldCount - 1, 10);
    if (!session.Load()) throw std::runtime_error(session.ReadTrace());
    session.HandPlayerToAI();
    session.RunUntil([] { return game->GetSessionPhase() == SessionPhase::green; }, 60);

    Frames mean;
    for (int frame = 0; frame < frames; ++frame) {
        session.Run(0.02);
        Ears::Hear(0.02);
        dynMan->UpdateFrame();  // asks for the effects again
        const int64_t allocations = CountAllocations();
        const double start = ReadThreadClock();
        soundMan->Update();
        mean.cost += (ReadThreadClock() - start) / frames;
        mean.allocations += double(CountAllocations() - allocations) / frames;
    }
    return mean;
}

Figure FrameFigure(const char* name, const char* unit, double aim, double Frames::*value) {
    const auto run = [value](benchmark::State& state) {
        static const Frames frames = HearStart();
        for (auto _ : state) state.counters["value"] = frames.*value;
    };
    return {"sound", name, unit, aim, false, run, 1};
}

}  // namespace

int main() {
    return RunFigures({
        FrameFigure("frame of 104 cars", "ms", 0.3, &Frames::cost),
        FrameFigure("its allocations", "", 0, &Frames::allocations),
    });
}
