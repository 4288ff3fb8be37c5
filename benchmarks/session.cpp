// A test day on the example mod with the player alone: how soon the car can be driven, and what a whole
// simulation step costs on a lap, from the controller to the state for the frames.
#include <stdexcept>
#include <utility>

#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/vehiclescoring.h"
#include "support/allocations.h"
#include "support/figure.h"
#include "support/processortime.h"
#include "support/race.h"
#include "support/testdriver.h"
#include "support/testinput.h"

namespace {

// The time from the program's start to the first step, without laying out the start folder.
double MeasureStart() {  // s
    double start = 0;
    Session session(1, [&](StartFolder&) { start = ReadThreadClock(); });
    LoadOrThrow(session);
    session.Step();
    return ReadThreadClock() - start;
}

struct Lap {
    double step = 0;  // ms
    double allocations = 0;
};

Lap DriveLap(bool slipCurves) {
    // Buffers grow at the start, and crossing a line makes records and messages: such steps are not steady.
    constexpr int unsteadySteps = Game::stepsPerSecond;
    constexpr int mostSteps = 200 * Game::stepsPerSecond;
    Session session;
    for (PFLong* aid : {&playerFile->steeringHelp, &playerFile->brakeHelp, &playerFile->autopit})
        aid->SetClamped(0);
    playerFile->oldTireModel.SetClamped(slipCurves);
    LoadOrThrow(session);
    TestWheel wheel;
    TestDriver driver(session.Car());
    TapControl(CC_SpeedLimiter);

    Lap lap;
    const VehicleSlot& slot = session.Slot();
    const auto getSection = [&] { return std::pair(slot.scoring->sector, slot.pitState->inPitLane); };
    auto section = getSection();
    int steps = 0, steadyFrom = unsteadySteps;
    for (; !driver.HasArrived(); ++steps) {
        if (steps == mostSteps) throw std::runtime_error("the test driver does not get round");
        const auto [steering, throttle, brake] = driver.Drive();
        wheel.Drive(steering, throttle, brake);
        const int64_t allocations = CountAllocations();
        lap.step += TimeOf([] { physicsThread->RunStepNow(); }) * 1e3;
        if (std::exchange(section, getSection()) != getSection()) steadyFrom = steps + unsteadySteps;
        if (steps >= steadyFrom) lap.allocations += double(CountAllocations() - allocations);
        if (steps % session.stepsPerFrame == 0) game->RunPass();
    }
    lap.step /= steps;
    return lap;
}

}  // namespace

int main() {
    constexpr auto onCurves = Once<DriveLap, true>, onRings = Once<DriveLap, false>;
    return RunFigures({
        {"session", "from the start to the first driven step", "s", 2, false, MeasureStart},
        {"session", "a whole step with the player's car on slip curves", "ms", 0.1, false,
         [] { return onCurves().step; }},
        {"session", "the same on rigid-ring tyres", "ms", 0.25, false, [] { return onRings().step; }},
        {"session", "allocations in the steady steps of those laps", "", 0, false,
         [] { return onCurves().allocations + onRings().allocations; }},
    });
}
