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
    void Stop();  // not with the step lock held
    bool IsRunning() const { return running; }
    bool IsCurrentThread() const;
    std::atomic<uint64_t> threadId{0};
    platform::Priority priority = platform::Priority::high;  // from the command line

    // The two halves of a step, called around the sampling of the input devices; none: input only.
    using StepFunction = std::function<void()>;
    void SetSteps(StepFunction a, StepFunction b);

    struct Time {
        double seconds = 0;     // the clock's time now
        int64_t stepCount = 0;  // every step run or skipped, paused or not
    };
    Time GetTime() const;
    mutable std::mutex timeLock;  // the clock's values, and what the game adds to them

    // Bleeds an offset into the clock and changes its rate; (0, 0) clears the correction.
    void AdjustNetworkClock(double offset, double rateChange);
    void EndNetworkClock();  // nothing is left of any correction, the rate included
    double GetClockAdjustment() const { return clockAdjustment; }  // s, what is left of the offset
    void SetTimeMultiplier(double factor);
    double GetTimeMultiplier() const { return timeMultiplier; }
    std::atomic<bool> freeRun{false};  // no pacing

    // Without thread and pacing: the clock moves with the steps that `RunStepNow` runs. Set before `Start`.
    bool steppedByCaller = false;
    void RunStepNow();  // while it lasts, the calling thread counts as the simulation thread

    // For display.
    std::array<std::atomic<uint8_t>, 128> stepDurations{};  // ms
    float GetLoad() const { return load; }                  // 0..2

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

// True for a step, for who holds the step lock, and while no steps move the game: then the caller may change
// what steps read.
[[nodiscard]] bool HoldsSteps();
