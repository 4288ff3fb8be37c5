// What recording costs a step, how large recordings grow, and how quickly one finds one's way in an hour of
// it.
#include <malloc.h>

#include <ctime>
#include <stdexcept>

#include "camera/replay/playback.h"
#include "camera/replay/recorder.h"
#include "camera/replay/replayman.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "support/figure.h"
#include "support/session.h"
#include "vehicle/vehicle.h"

namespace {

double ReadThreadClock() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}

struct Results {
    double stepCost = 0, longestStep = 0;      // ms
    double plainSize = 0, savedSize = 0;       // kB for a car and a minute
    double memoryGrowth = 0, longestJump = 0;  // kB, s
};

void StartRace(Session& session, int cars) {
    playerFile->recordReplays.SetClamped(0), playerFile->recordHotlaps.SetClamped(0);
    session.SetUpRace(cars - 1, 10);
    if (!session.Load() || dynMan->GetActiveCount() != cars) throw std::runtime_error(session.ReadTrace());
    session.HandPlayerToAI();
    session.RunUntil([] { return game->GetSessionPhase() == SessionPhase::green; }, 60);
}

// Beside the race, so that it can be timed alone.
void MeasureRecording(Results& results) {
    constexpr int cars = 104, seconds = 60;
    Session session;
    StartRace(session, cars);
    ReplayRecording recording("recording.tmp");
    ReplayRecorder recorder(recording, playerFile->replayBaseFidelity);
    session.beforeStep = [&] {
        const double start = ReadThreadClock();
        recorder.SampleVehicles(session.Time());
        recorder.RecordQueue(eventQueues->stepB, float(session.Time()));
        const double cost = (ReadThreadClock() - start) * 1000;
        results.stepCost += cost / (seconds * Game::stepsPerSecond);
        results.longestStep = std::max(results.longestStep, cost);
    };
    session.Run(seconds);
    recorder.Finish();
    if (recording.Save("saved.Vcr", 0, recording.GetEnd(), true) != ReplayRecording::Saved::yes)
        throw std::runtime_error("the replay was not saved");
    results.plainSize = double(recording.GetSize()) / 1000 / cars;
    results.savedSize = double(platform::FileSize("saved.Vcr")) / 1000 / cars;
}

// An hour of samples: the cars are shaken, so that none is thinned out.
void MeasureHour(Results& results) {
    constexpr int cars = 20, hour = 3600;
    Session session;
    StartRace(session, cars);
    ReplayRecording recording("recording.tmp");
    ReplayRecorder recorder(recording, playerFile->replayBaseFidelity);
    const auto usedMemory = [] { return double(mallinfo2().uordblks + mallinfo2().hblkhd) / 1000; };
    for (int step = 0; step < hour * Game::stepsPerSecond; ++step) {
        if (step == 60 * Game::stepsPerSecond) results.memoryGrowth = -usedMemory();
        const double time = step * Game::stepLength;
        for (int i = 0; i < cars; ++i) session.Car(i).angles.y = float(std::sin(time * 70));
        recorder.SampleVehicles(time);
        recorder.RecordQueue(eventQueues->stepB, float(time));
    }
    results.memoryGrowth += usedMemory();
    recorder.Finish();

    for (int i = 0; i < cars; ++i) session.Car(i).controlMode = replayPlayback;
    ReplayPlayback playback(recording, false);
    for (int jump = 1; jump <= 100; ++jump) {
        const double start = platform::PerformanceTime();  // on the wall: the disk counts
        playback.UpdatePlayback(std::fmod(jump * 1371.3, hour));
        for (int i = 0; i < cars; ++i) playback.PoseSlot(session.Slot(i));
        results.longestJump = std::max(results.longestJump, platform::PerformanceTime() - start);
    }
}

Figure ReplayFigure(const char* name, const char* unit, double aim, double Results::*value) {
    static const Results results = [] {
        Results measured;
        MeasureRecording(measured);
        MeasureHour(measured);
        return measured;
    }();
    const auto run = [value](benchmark::State& state) {
        for (auto _ : state) state.counters["value"] = results.*value;
    };
    return {"replay", name, unit, aim, false, run, 1};
}

}  // namespace

int main() {
    return RunFigures({
        ReplayFigure("recording 104 cars, a step", "ms", 0.02, &Results::stepCost),
        ReplayFigure("the longest of them", "ms", 1, &Results::longestStep),
        ReplayFigure("a car and a minute", "kB", 100, &Results::plainSize),
        ReplayFigure("the same, compressed", "kB", 60, &Results::savedSize),
        // Of 130 MB that are recorded. The hour passes in seconds here: what waits for the disk counts too.
        ReplayFigure("memory gained in an hour", "kB", 4000, &Results::memoryGrowth),
        ReplayFigure("a jump in an hour of 20 cars", "s", 0.1, &Results::longestJump),
    });
}
