// Whole simulation steps of a race on Larkfield: drivers, cars, collisions and race control, on one core.
#include <algorithm>
#include <cstdio>
#include <numeric>
#include <stdexcept>

#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "support/allocations.h"
#include "support/figure.h"
#include "support/processortime.h"
#include "support/race.h"
#include "vehicle/vehicle.h"

namespace {

constexpr double raceLength = 90;  // s from the green light
constexpr double warmUp = 30;      // s of that in which buffers may still grow

struct Race {
    double cost = 0;             // s of processor time for a second of racing
    double slowStep = 0;         // ms that 99.9 % of the steps stay under
    double allocatingSteps = 0;  // %
};

uint32_t HashPositions() {
    uint32_t hash = 2166136261;
    for (int i = 0; i < dynMan->GetActiveCount(); ++i)
        for (int axis = 0; axis < 3; ++axis)
            hash = (hash ^ std::bit_cast<uint32_t>(dynMan->GetSlot(i)->vehicle->position[axis])) * 16777619;
    return hash;
}

int CountLinesCrossed() {
    int lines = 0;
    for (const VehicleSlot& slot : dynMan->slots)
        lines += 3 * slot.scoring->laps + slot.scoring->sector + slot.scoring->lapTiming;
    return lines;
}

Race RunRace(int cars) {
    Session session;
    StartRace(session, cars);

    std::vector<double> times(size_t(raceLength * Game::stepsPerSecond));
    const auto firstSteady = size_t(warmUp * Game::stepsPerSecond);
    int allocating = 0;
    for (size_t step = 0; step < times.size(); ++step) {
        const int64_t allocations = CountAllocations();
        const int lines = CountLinesCrossed();
        times[step] = TimeOf([] { physicsThread->RunStepNow(); });
        // A time that is taken goes into the results.
        const bool steady = step >= firstSteady && CountLinesCrossed() == lines;
        allocating += steady && CountAllocations() != allocations;
        if (step % 8 == 7) game->RunPass();
    }
    std::printf("ai: the race of %d cars ends in state %08x\n", cars, HashPositions());
    std::ranges::sort(times);
    return {std::reduce(times.begin(), times.end()) / raceLength, times[times.size() * 999 / 1000] * 1e3,
            100.0 * allocating / double(times.size() - firstSteady)};
}

// Bytes that a lap of one car leaves on the heap, in a race of 200 laps with its pit stops.
double MeasureGrowth() {
    constexpr int cars = 4, laps = 200, settled = 20;
    Session session;
    session.SelectTrack("Rookmoor");
    StartRace(session, cars, laps + 1);
    const auto heapAfter = [&](int lap) {
        if (!session.RunUntil([&] { return steward->GetLeader().scoring->laps >= lap; }, 60.0 * laps))
            throw std::runtime_error("the race has come to a halt");
        return CountHeapBytes();
    };
    const double before = heapAfter(settled);
    return (heapAfter(laps) - before) / (cars * (laps - settled));
}

}  // namespace

int main() {
    constexpr auto fullField = Once<RunRace, 104>;
    return RunFigures({
        {"ai", "race of 20 cars", "x real time", 25, true, [] { return 1 / Once<RunRace, 20>().cost; }},
        {"ai", "race of 104 cars", "x real time", 5, true, [] { return 1 / fullField().cost; }},
        {"ai", "99.9 % of its steps", "ms", 2.5, false, [] { return fullField().slowStep; }},
        {"ai", "104 cars against 26", "x", 6, false,
         [] { return fullField().cost / Once<RunRace, 26>().cost; }},
        {"ai", "steady steps that allocate", "%", 0, false, [] { return fullField().allocatingSteps; }},
        {"ai", "growth over 200 laps", "bytes a lap", 256, false, Once<MeasureGrowth>},
    });
}
