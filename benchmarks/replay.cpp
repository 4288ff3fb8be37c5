// What recording costs a step, how large recordings grow, and how quickly playback jumps within an hour.
#include <stdexcept>

#include "camera/replay/playback.h"
#include "camera/replay/recorder.h"
#include "camera/replay/replayman.h"
#include "game/events/eventqueue.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "support/allocations.h"
#include "support/figure.h"
#include "support/race.h"
#include "support/steptimes.h"
#include "vehicle/vehicle.h"

namespace {

// Switches the game's own recorder off: the benchmark has recorders of its own.
void StartUnrecordedRace(Session& session, int cars) {
    playerFile->recordReplays.SetClamped(0), playerFile->recordHotlaps.SetClamped(0);
    StartRace(session, cars);
}

struct Minute {
    StepTimes times{60 * Game::stepsPerSecond};
    double plainSize = 0, savedSize = 0;  // kB for a car
};

// Records between the race's steps, so that recording is timed alone. Two recorders take the same minute, and
// the lesser time of each step counts.
Minute RecordMinute() {
    constexpr int cars = 104;
    Session session;
    StartUnrecordedRace(session, cars);
    ReplayRecording recording("recording.tmp"), again("again.tmp");
    ReplayRecorder recorders[] = {{recording, playerFile->replayBaseFidelity},
                                  {again, playerFile->replayBaseFidelity}};
    Minute minute;
    for (size_t step = 0; step < minute.times.size(); ++step) {
        for (ReplayRecorder& recorder : recorders)
            minute.times.Take(step, [&] {
                recorder.SampleVehicles(session.Time());
                recorder.RecordQueue(eventQueues->stepB, float(session.Time()));
            });
        session.Step();
    }
    for (ReplayRecorder& recorder : recorders) recorder.Finish();
    if (recording.Save("saved.Vcr", 0, recording.GetEnd(), true) != ReplayRecording::Saved::yes)
        throw std::runtime_error("the replay was not saved");
    minute.plainSize = double(recording.GetSize()) / 1000 / cars;
    minute.savedSize = double(platform::FileSize("saved.Vcr")) / 1000 / cars;
    return minute;
}

struct Hour {
    double memoryGrowth = 0;  // kB
    double longestJump = 0;   // s
};

// Records an hour of samples. The cars are shaken, so that the recorder leaves no sample out.
Hour RecordHour() {
    Hour results;
    constexpr int cars = 20, hour = 3600;
    Session session;
    StartUnrecordedRace(session, cars);
    ReplayRecording recording("recording.tmp");
    ReplayRecorder recorder(recording, playerFile->replayBaseFidelity);
    for (int step = 0; step < hour * Game::stepsPerSecond; ++step) {
        if (step == 60 * Game::stepsPerSecond) results.memoryGrowth = -CountHeapBytes() / 1000;
        const double time = step * Game::stepLength;
        for (int i = 0; i < cars; ++i) session.Car(i).angles.y = float(std::sin(time * 70));
        recorder.SampleVehicles(time);
        recorder.RecordQueue(eventQueues->stepB, float(time));
    }
    results.memoryGrowth += CountHeapBytes() / 1000;
    recorder.Finish();

    for (int i = 0; i < cars; ++i) session.Car(i).controlMode = replayPlayback;
    ReplayPlayback playback(recording, false);
    for (int jump = 1; jump <= 100; ++jump) {
        // The clock on the wall, since waiting for the disk counts.
        const double start = platform::PerformanceTime();
        playback.UpdatePlayback(std::fmod(jump * 1371.3, hour));
        for (int i = 0; i < cars; ++i) playback.PoseSlot(session.Slot(i));
        results.longestJump = std::max(results.longestJump, platform::PerformanceTime() - start);
    }
    return results;
}

}  // namespace

int main() {
    constexpr auto minute = Once<RecordMinute>;
    constexpr auto hour = Once<RecordHour>;
    return RunFigures({
        {"replay", "recording 104 cars, a step", "ms", 0.02, false, [] { return minute().times.GetMean(); }},
        {"replay", "the longest of them", "ms", 1, false, [] { return minute().times.GetLongest(); }},
        {"replay", "a car and a minute", "kB", 100, false, [] { return minute().plainSize; }},
        {"replay", "the same, compressed", "kB", 60, false, [] { return minute().savedSize; }},
        // 130 MB are recorded. The hour passes in seconds here, so data that waits for the disk counts too.
        {"replay", "memory gained in an hour", "kB", 4000, false, [] { return hour().memoryGrowth; }},
        {"replay", "a jump in an hour of 20 cars", "s", 0.1, false, [] { return hour().longestJump; }},
    });
}
