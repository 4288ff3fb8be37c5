// The starter and the marshals around the track. The authority decides which flag each shows and tells
// everybody; each instance lets them change flags one after another and animates them.
#pragma once

#include <array>
#include <cstdint>
#include <mutex>
#include <vector>

#include "racecontrol/sessiontypes.h"

class Animation;
class Instance;
class VehicleSlot;
struct GameEvent;

struct WorkerState {
    enum Pose : uint8_t { flagDown, held, waved, safetyCar, prestart, start, victory, poseCount };
    uint8_t flag = TrackFlag::green;
    uint8_t pose = flagDown;

    bool operator==(const WorkerState&) const = default;
    uint8_t Pack() const { return uint8_t(flag << 4 | pose); }
    static WorkerState Unpack(uint8_t byte);
};

struct TrackWorker {
    struct Pending {
        float time = 0;  // s of simulation time, from which on the state holds
        WorkerState state;
    };
    float lapDistance = 0;  // m
    int32_t sector = 0;
    Instance* figure = nullptr;
    std::array<Animation*, WorkerState::poseCount> animations{};  // any may be missing

    WorkerState wanted;    // what the authority decides in this step
    Pending live, replay;  // `lock` guards `live`, `replay` and `current`
    WorkerState current;
    WorkerState shown;  // main thread
};

class TrackWorkers {
  public:
    std::vector<TrackWorker> workers;  // by lap distance
    int32_t starter = -1;              // index, -1 none

    void SetUpWorkers();
    void LocateWorkers();  // finds where the workers stand along the lap
    void ClearWorkers();
    void Restart();

    void UpdateWorkerFlags();  // the authority, every step; may bring out a full-course yellow
    void ApplyWorkerStates(const GameEvent& event);
    void PromotePendingWorkerStates();  // every step
    void AnimateWorkers();              // every frame

    // The first worker beyond the distance, or the last one before it, around the lap; -1 when there are no
    // workers.
    int FindWorker(float lapDistance, bool before) const;
    // The flag of the next worker before or after the distance: a value of `TrackFlag`.
    int32_t GetWorkerFlagBefore(float lapDistance) const { return GetFlag(FindWorker(lapDistance, true)); }
    int32_t GetWorkerFlagAfter(float lapDistance) const { return GetFlag(FindWorker(lapDistance, false)); }
    int32_t GetSectorFlag(int32_t sector) const;

  private:
    mutable std::mutex lock;
    float startDuration = 0;                   // s that the starter takes to give the start
    float lastUpdate = -1, lastBroadcast = 0;  // s
    uint32_t seed = 0;                         // of the random flags that are waved after the race

    static float GetStagger(int index);  // s that a worker takes to react
    int32_t GetFlag(int index) const;
    TrackWorker& Around(int index);  // an index beyond either end goes on around the lap

    void WatchTrack();
    void WaveAtFinishers();
    void ShowBlueFlags(const VehicleSlot& slot);
    float JudgeTrouble(const VehicleSlot& slot);
    void ShowLocalYellow(float lapDistance, uint8_t pose);
    void DecideStart();
    void DecideLastLaps();
    void Publish();
};
