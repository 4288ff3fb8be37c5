// The workers as every instance has them: where they stand, what they were told and what they show.
#include "racecontrol/trackside/trackworkers.h"

#include "camera/replay/replayman.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "game/events/raceevents.h"
#include "racecontrol/field.h"
#include "racecontrol/trackside/trackobjects.h"
#include "scene/animation.h"
#include "scene/instance.h"

namespace {

constexpr size_t mostWorkers = 256;  // an event names one in a byte

// The workers' names are numbered. The numbers may begin with 000 or 001, and end at the first gap.
void Collect(const char* format, std::vector<TrackWorker>& workers) {
    // The vector is shared by both calls, so the limit counts starters and corner workers
    // together. A missing 000 is passed over, but a missing 001 ends the search.
    for (int number = 0; workers.size() < mostWorkers; ++number) {
        if (Instance* figure = FindTrackObject(FormatText(format, number)))
            workers.emplace_back().figure = figure;
        else if (number > 0)
            return;
    }
}

// Each worker moves at a pace of his own, between 0.8 and 1.2, that is the same on every instance.
float GetPace(size_t count, size_t pose, size_t worker) {
    // The remainder lies below 213.7, and the factor maps that range onto 0 to 0.4. With 10
    // workers, pose 0 and worker 0, 7432.1 leaves 166.3, which gives a pace of about 1.11.
    const double scatter = 311.1 * double(count) + 2941.2 * double(pose) + 157.9 * double(worker) + 4321.1;
    return float(0.8 + 0.0018717829 * std::fmod(scatter, 213.7));
}

void SetUpAnimations(TrackWorker& worker, size_t index, size_t count, bool isStarter) {
    const char* const names[] = {"CW_FLAGDOWN",
                                 "CW_FLAGHELD",
                                 "CW_FLAGWAVE",
                                 "CW_SAFETYCAR",
                                 "SW_PRESTART",
                                 "SW_START",
                                 isStarter ? "SW_VICTORY" : "CW_VICTORY"};
    // Without a mesh the animations stay null, which `SwitchAnimation` accepts.
    if (worker.figure->meshes.empty()) return;
    for (size_t pose = 0; pose < WorkerState::poseCount; ++pose) {
        Animation* animation = worker.animations[pose] =
            worker.figure->meshes.front()->FindAnimation(names[pose]);
        if (!animation) continue;
        animation->rate = GetPace(count, pose, index);
        animation->Rewind();
        // `shown` begins with this pose and `ShowState` acts on changes alone, so nothing else
        // would start it.
        if (pose == WorkerState::flagDown) animation->Start();
        if (pose == WorkerState::prestart || pose == WorkerState::start) animation->flags |= Animation::hold;
    }
}

// Comparing with `shown` keeps a running animation from being rewound in every frame. `shown` is
// therefore written last, after both comparisons.
void ShowState(TrackWorker& worker, WorkerState state) {
    if (state.pose != worker.shown.pose)
        SwitchAnimation(worker.animations[worker.shown.pose], worker.animations[state.pose]);
    if (state.flag != worker.shown.flag) worker.figure->SetTextureAnimationFrame(state.flag);
    worker.shown = state;
}

}  // namespace

// The flag is in the upper half byte, the pose in the lower: 0x32 is flag 3, waved. Poses 7 to 15
// become `flagDown`, because the pose is later used as an index into `animations`.
WorkerState WorkerState::Unpack(uint8_t byte) {
    const uint8_t pose = byte & 15;
    return {uint8_t(byte >> 4), pose < poseCount ? pose : uint8_t(flagDown)};
}

void TrackWorkers::SetUpWorkers() {
    // This takes `lock` itself, and the mutex is not recursive, so it has to come before the block
    // below.
    ClearWorkers();
    {
        const std::lock_guard held(lock);
        Collect("StarterWorker_%03d", workers);
        // Starters are collected first, so index 0 is the starter until `LocateWorkers` sorts the
        // workers.
        if (!workers.empty()) starter = 0;
        Collect("CornerWorker_%03d", workers);
        for (size_t i = 0; i < workers.size(); ++i) {
            SetUpAnimations(workers[i], i, workers.size(), int32_t(i) == starter);
            workers[i].figure->RewindTextureAnimations();
        }
        const Animation* const wave = starter < 0 ? nullptr : workers.front().animations[WorkerState::start];
        // A faster pace shortens the start: 6 s of animation at a rate of 1.2 take 5 s. Without
        // the animation the duration stays 0.
        if (wave) startDuration = wave->GetLength() / wave->rate;
    }
}

void TrackWorkers::LocateWorkers() {
    const std::lock_guard held(lock);
    // Sorting moves the workers within the vector, so the starter is remembered by his figure and
    // his index is looked up again afterwards.
    const Instance* const starterFigure = starter < 0 ? nullptr : workers[size_t(starter)].figure;
    for (TrackWorker& worker : workers) {
        const Waypoint* const waypoint =
            aiDatabase->ScanNearestWaypoint(GetPlaceOfObject(*worker.figure), Waypoint::mainPath);
        if (!waypoint) continue;
        worker.lapDistance = waypoint->lapDistance;
        worker.sector = waypoint->sectorId;
    }
    // `FindWorker` searches by halves and needs this order. Workers at equal distances keep the
    // order in which they were collected, so that the indices in events mean the same worker
    // everywhere.
    std::ranges::stable_sort(workers, {}, &TrackWorker::lapDistance);
    if (starterFigure)
        starter = int32_t(std::ranges::find(workers, starterFigure, &TrackWorker::figure) - workers.begin());
}

void TrackWorkers::ClearWorkers() {
    const std::lock_guard held(lock);
    workers.clear();
    starter = -1;
    startDuration = 0;
}

void TrackWorkers::Restart() {
    const std::lock_guard held(lock);
    // `shown` is left alone, since it tells which animation is running; the next `AnimateWorkers`
    // sees the difference and switches.
    for (TrackWorker& worker : workers) {
        worker.live = worker.replay = {};
        worker.current = {};
    }
    lastUpdate = -1;
    lastBroadcast = doneTime;
    seed = uint32_t(RunTimeRandom());
}

// --- questions ------------------------------------------------------------------------------------
float TrackWorkers::GetStagger(int index) { return 0.25f + float(107 * index % 255) / 1020; }

// The second remainder brings negative indices back into range: of 10 workers, -1 gives 9. There
// must be at least one worker, or this divides by zero.
TrackWorker& TrackWorkers::Around(int index) {
    const int count = int(workers.size());
    return workers[size_t((index % count + count) % count)];
}

int TrackWorkers::FindWorker(float lapDistance, bool before) const {
    const int count = int(workers.size());
    if (count == 0) return -1;
    // A worker exactly at the distance counts as before it. With workers at 100, 500 and 900 m, a
    // distance of 950 gives 3, which wraps to index 0 for the next worker and to 2 for the one
    // before.
    const int beyond =
        int(std::ranges::upper_bound(workers, lapDistance, {}, &TrackWorker::lapDistance) - workers.begin());
    return (beyond + count - before) % count;
}

// The flag that a worker is seen to show: in a replay, that of the time shown.
int32_t TrackWorkers::GetFlag(int index) const {
    const std::lock_guard held(lock);
    return index >= 0 ? int32_t(workers[size_t(index)].shown.flag) : TrackFlag::none;
}

int32_t TrackWorkers::GetSectorFlag(int32_t sector) const {
    const std::lock_guard held(lock);
    // The order is the precedence: one red flag in the sector outweighs any number of yellow ones.
    // Other flags count as none.
    for (const int32_t flag : {TrackFlag::red, TrackFlag::chequered, TrackFlag::yellow})
        for (const TrackWorker& worker : workers)
            if (worker.sector == sector && worker.current.flag == flag) return flag;
    return TrackFlag::none;
}

// --- from the event to the picture ----------------------------------------------------------------
void TrackWorkers::ApplyWorkerStates(const GameEvent& event) {
    if (event.payloadLength < 1) return;
    const NewStations sent = NewStations::Read(event);
    // Played back events go to a slot of their own, so a replay leaves the live states untouched.
    const auto pending = replayMan->IsPlayingBack() ? &TrackWorker::replay : &TrackWorker::live;
    const std::lock_guard held(lock);
    // The delays lie between 0.25 and 0.5 s and differ between neighbours: 0.25, 0.355, 0.46, then
    // 0.315 s.
    for (int i = 0; TrackWorker & worker : workers)
        worker.*pending = {event.time + GetStagger(i++), WorkerState::Unpack(sent.usual)};
    // An exception replaces the state but keeps the time set above, so this loop must come second.
    // Indices beyond the workers are ignored.
    for (const auto& [worker, state] : sent.exceptions)
        if (worker < workers.size()) (workers[worker].*pending).state = WorkerState::Unpack(state);
}

// Until the delay has passed, `live` and `current` differ, by which `Publish` knows that a worker
// is still busy with a change.
void TrackWorkers::PromotePendingWorkerStates() {
    const float now = field::Now();
    const std::lock_guard held(lock);
    for (TrackWorker& worker : workers)
        if (now > worker.live.time) worker.current = worker.live.state;
}

void TrackWorkers::AnimateWorkers() {
    const bool replay = replayMan->viewActive || replayMan->IsPlayingBack();
    const double replayTime = replay ? replayMan->GetTargetTime() : 0;
    const std::lock_guard held(lock);
    for (TrackWorker& worker : workers) {
        // Outside a replay the current state is shown, so the picture returns to the live one when
        // a replay ends.
        if (!replay)
            ShowState(worker, worker.current);
        else if (replayTime > worker.replay.time)
            ShowState(worker, worker.replay.state);
    }
}
