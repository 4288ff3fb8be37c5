// What a full field costs a dedicated server, and how closely a client keeps to it.
#include <ctime>
#include <memory>

#include "../tests/multiplayer/linemodels.h"
#include "../tests/multiplayer/serverrig.h"
#include "foundation/tracelog.h"
#include "game/events/eventqueue.h"
#include "multiplayer/traffic/throttle.h"
#include "support/allocations.h"
#include "support/figure.h"
#include "support/liverace.h"

namespace {

double ReadThreadClock() {  // s
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}

struct ServerLoad {
    double step = 0;  // ms
    double allocations = 0;
    double budgetUsed = 0;  // %, of the client that was sent the most
};

// 103 clients on a line of 50 Mbit/s, each of which sends its location 25 times a second.
ServerLoad ServeFullField() {
    constexpr int clients = 103, stepsPerLocation = 16, warmUp = Game::stepsPerSecond,
                  steps = 4 * Game::stepsPerSecond;
    TraceLog::level = 0;
    std::array<int64_t, maxNodes> bytes{};  // sent to each node
    ServerRig rig("+nowindow +maxplayers 104");
    mpFile->upstreamRatedKBPS.SetClamped(50000);
    rig.Start();
    for (int i = 0; i < clients; ++i) rig.AddGuest(FormatText("Driver %d;", i));

    ServerLoad load;
    netComm->throttle->send = [&bytes, send = netComm->throttle->send](const GameEvent& event, int node) {
        bytes[size_t(node)] += event.payloadLength + NetCommThrottle::messageHeaderSize;
        send(event, node);
    };
    const double start = platform::PerformanceTime();
    for (int step = -warmUp; step < steps; ++step) {
        if (step == 0) bytes = {};
        for (Guest& guest : rig.guests) {
            if ((step + guest.Id()) % stepsPerLocation != 0) continue;
            guest.Send(guest.Slot().PackState(game->GetSimTime()));
            guest.Poll();
            guest.received.clear();
        }
        platform::SleepUntil(start + (step + warmUp) * Game::stepLength);
        const int64_t allocations = CountThreadAllocations();
        const double before = ReadThreadClock();
        netComm->StepReceive();
        netComm->StepSend();
        if (step >= 0) {
            load.step += (ReadThreadClock() - before) * 1e3 / steps;
            load.allocations += double(CountThreadAllocations() - allocations) / steps;
        }
        eventQueues->stepA.Clear();
        game->AdvanceStepCounter(1);
    }
    load.budgetUsed = 100 * double(std::ranges::max(bytes)) / (steps * Game::stepLength) /
                      netComm->throttle->NodeRate(rig.guests.front().Id());
    return load;
}

}  // namespace

int main() {
    const LiveRace::Errors live = LiveRace::Measure();
    return RunFigures({
        {"multiplayer", "server's network step, 103 clients", "ms", 0.5, false,
         [] { return Once<ServeFullField>().step; }},
        // Seldom a queue must grow, when the network thread was held up for longer than ever before. So the
        // aim is not quite 0.
        {"multiplayer", "allocations in that step", "count", 0.01, false,
         [] { return Once<ServeFullField>().allocations; }},
        {"multiplayer", "share of its budget that a client gets", "%", 102, false,
         [] { return Once<ServeFullField>().budgetUsed; }},
        {"multiplayer", "clock error on loopback", "ms", 5, false, [&] { return live.clock * 1e3; }},
        // Measured apart from the live race: the game's simulation of a poor line delays its events, but not
        // the requests for the time.
        {"multiplayer", "clock error at 25-75 ms", "ms", 20, false,
         [] { return MeasureClockError(internetLine) * 1e3; }},
        {"multiplayer", "remote car's error on loopback", "m", 0.5, false, [&] { return live.car; }},
    });
}
