// The simulation thread: runs the steps of the game 400 times a second, on a clock that multiplayer may
// correct.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <functional>
#include <mutex>
#include <thread>

#include "foundation/engineerror.h"
#include "foundation/expect.h"
#include "game/gatedlock.h"
#include "platform/system.h"

class PhysicsThreadManager : public GameComponent {
  public:
    PhysicsThreadManager() = default;
    ~PhysicsThreadManager() override { Stop(); }

    void Start();
    void Stop();  // must not be called with the step lock held
    bool IsRunning() const { return running; }
    bool IsCurrentThread() const;
    std::atomic<uint64_t> threadId{0};
    platform::Priority priority = platform::Priority::high;  // set from the command line

    // The two halves of a step, between which the input devices are sampled. Without them a step only
    // samples.
    using StepFunction = std::function<void()>;
    void SetSteps(StepFunction a, StepFunction b);

    struct Time {
        double seconds = 0;     // the clock's time now
        int64_t stepCount = 0;  // counts all steps, skipped ones and those during a pause included
    };
    Time GetTime() const;
    mutable std::mutex timeLock;  // guards the clock's values

    // Shifts the clock by `offset` little by little, and changes its rate. (0, 0) drops what is left of an
    // earlier offset and keeps the rate.
    void AdjustNetworkClock(double offset, double rateChange);
    void EndNetworkClock();  // drops every correction of the clock, and sets its rate to 1
    double GetClockAdjustment() const { return clockAdjustment; }  // s that the clock still lacks
    void SetTimeMultiplier(double factor);
    double GetTimeMultiplier() const { return timeMultiplier; }
    std::atomic<bool> freeRun{false};  // steps run as fast as the processor can

    // Starts no thread: only `RunStepNow` runs steps, and the clock moves with them. Set before `Start`.
    bool steppedByCaller = false;
    void RunStepNow();  // during the call, the calling thread counts as the simulation thread

    // The durations of the last steps, for display only.
    std::array<std::atomic<uint8_t>, 128> stepDurations{};  // ms
    float GetLoad() const { return load; }  // 1: steps take as long as they simulate; at most 2

  private:
    friend struct StepLock;
    friend bool HoldsSteps();

    void Run();
    void RunStep();
    void SkipSteps(double behind);
    double ClockTime() const;  // under the time lock
    void RebaseClock();        // under the time lock

    GatedLock stepLock;
    StepFunction stepA, stepB;  // under the step lock
    std::thread thread;
    std::atomic<bool> running{false};

    // Under the time lock: the clock is `clockBase` at `performanceBase` and runs on from there.
    double clockBase = 0, performanceBase = 0, rate = 1;
    int64_t stepCount = 0;
    std::atomic<double> timeMultiplier{1}, clockAdjustment{0};
    std::atomic<float> load{0};
};

inline PhysicsThreadManager* physicsThread = nullptr;

// Holds the simulation step lock while it lives.
struct StepLock {
    StepLock() : held(physicsThread->stepLock) {}

  private:
    std::lock_guard<GatedLock> held;
};

// Whether the caller may change what steps read: true on a thread that holds the step lock, as each step
// does, and while no steps move the game.
[[nodiscard]] bool HoldsSteps();
