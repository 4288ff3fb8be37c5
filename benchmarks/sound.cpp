// What the sounds of a full field cost the main thread in a frame.
#include "game/dynman.h"
#include "game/game.h"
#include "sound/soundman.h"
#include "support/allocations.h"
#include "support/ears.h"
#include "support/figure.h"
#include "support/processortime.h"
#include "support/race.h"

namespace {

struct Frames {
    double cost = 0;  // ms
    double allocations = 0;
};

// Measures frames at the race's start, where all cars are near and compete for the mixer's voices.
Frames HearStart() {
    constexpr int frames = 500;
    const Ears ears;
    Session session;
    StartRace(session, VehicleSlot::fieldCount);

    Frames mean;
    for (int frame = 0; frame < frames; ++frame) {
        session.Run(0.02);
        Ears::Hear(0.02);
        dynMan->UpdateFrame();  // hands the cars' sounds to the sound manager, as in every frame
        const int64_t allocations = CountAllocations();
        mean.cost += TimeOf([] { soundMan->Update(); }) * 1e3 / frames;
        mean.allocations += double(CountAllocations() - allocations) / frames;
    }
    return mean;
}

}  // namespace

int main() {
    return RunFigures({
        {"sound", "frame of 104 cars", "ms", 0.3, false, [] { return Once<HearStart>().cost; }},
        {"sound", "its allocations", "", 0, false, [] { return Once<HearStart>().allocations; }},
    });
}
