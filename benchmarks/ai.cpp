// Whole simulation steps of a race on Larkfield: drivers, cars, collisions and race control, on one core.
#include <algorithm>
#include <cstdio>
#include <stdexcept>

#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "support/allocations.h"
#include "support/figure.h"
#include "support/race.h"
#include "support/steptimes.h"
#include "vehicle/vehicle.h"

namespace {

constexpr double raceLength = 90;  // s from the green light
constexpr double warmUp = 30;      // s at the start of the race in which buffers may still grow

struct Race {
    StepTimes times{size_t(raceLength * Game::stepsPerSecond)};
    double allocatingSteps = 0;  // %

    double GetSpeed() const { return Game::stepLength * 1e3 / times.GetMean(); }  // times real time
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

// Returns a hash of the cars' positions at the end of the race.
uint32_t RunRace(int cars, Race& race) {
    Session session;
    StartRace(session, cars);
    const auto firstSteady = size_t(warmUp * Game::stepsPerSecond);
    int allocating = 0;
    for (size_t step = 0; step < race.times.size(); ++step) {
        const int64_t allocations = CountAllocations();
        const int lines = CountLinesCrossed();
        race.times.Take(step, [] { physicsThread->RunStepNow(); });
        // A car that crosses a timing line adds a time to the results, which takes memory.
        const bool steady = step >= firstSteady && CountLinesCrossed() == lines;
        allocating += steady && CountAllocations() != allocations;
        if (step % 8 == 7) game->RunPass();
    }
    race.allocatingSteps =
        std::max(race.allocatingSteps, 100.0 * allocating / double(race.times.size() - firstSteady));
    return HashPositions();
}

Race MeasureRace(int cars, bool twice) {
    Race race;
    const uint32_t end = RunRace(cars, race);
    std::printf("ai: the race of %d cars ends in state %08x\n", cars, end);
    if (twice && RunRace(cars, race) != end) throw std::runtime_error("the same race has ended otherwise");
    return race;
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
    constexpr auto fullField = Once<MeasureRace, 104, true>;
    return RunFigures({
        {"ai", "race of 20 cars", "x real time", 25, true,
         [] { return Once<MeasureRace, 20, false>().GetSpeed(); }},
        {"ai", "race of 104 cars", "x real time", 5, true, [] { return fullField().GetSpeed(); }},
        {"ai", "99.9 % of its steps", "ms", 2.5, false, [] { return fullField().times.GetSlow(); }},
        {"ai", "104 cars against 26", "x", 6, false,
         [] { return Once<MeasureRace, 26, false>().GetSpeed() / fullField().GetSpeed(); }},
        {"ai", "steady steps that allocate", "%", 0, false, [] { return fullField().allocatingSteps; }},
        {"ai", "growth over 200 laps", "bytes a lap", 256, false, Once<MeasureGrowth>},
    });
}
