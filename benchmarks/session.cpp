// A test day on the example mod with the player alone: how soon the car can be driven, and what a whole
// simulation step costs on a lap, from the controller to the state for the frames.
#include <ctime>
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
#include "support/session.h"
#include "support/testdriver.h"
#include "support/testinput.h"

namespace {

double ReadThreadClock() {  // s
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}

// Laying out the start folder is no part of it.
void MeasureStart(benchmark::State& state) {
    for (auto _ : state) {
        double start = 0;
        Session session(1, [&](StartFolder&) { start = ReadThreadClock(); });
        if (!session.Load()) throw std::runtime_error(session.ReadTrace());
        session.Step();
        state.counters["value"] = ReadThreadClock() - start;
    }
}

struct Lap {
    double step = 0;  // ms
    double allocations = 0;
};

Lap DriveLap() {
    // Buffers grow at the start, and crossing a line makes records and messages: such steps are not steady.
    constexpr int unsteadySteps = Game::stepsPerSecond;
    constexpr int mostSteps = 200 * Game::stepsPerSecond;
    Session session;
    for (PFLong* aid : {&playerFile->steeringHelp, &playerFile->brakeHelp, &playerFile->autopit})
        aid->SetClamped(0);
    if (!session.Load()) throw std::runtime_error(session.ReadTrace());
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
        const double start = ReadThreadClock();
        physicsThread->RunStepNow();
        lap.step += (ReadThreadClock() - start) * 1e3;
        if (std::exchange(section, getSection()) != getSection()) steadyFrom = steps + unsteadySteps;
        if (steps >= steadyFrom) lap.allocations += double(CountAllocations() - allocations);
        if (steps % session.stepsPerFrame == 0) game->RunPass();
    }
    lap.step /= steps;
    return lap;
}

template <double Lap::*value>
void Show(benchmark::State& state) {
    static const Lap lap = DriveLap();
    for (auto _ : state) state.counters["value"] = lap.*value;
}

}  // namespace

int main() {
    return RunFigures({
        {"session", "from the start to the first driven step", "s", 2, false, MeasureStart, 1},
        {"session", "a whole step with the player's car", "ms", 0.1, false, Show<&Lap::step>, 1},
        {"session", "allocations in the steady steps of a lap", "", 0, false, Show<&Lap::allocations>, 1},
    });
}
