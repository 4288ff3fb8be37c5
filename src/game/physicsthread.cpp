#include "game/physicsthread.h"

#include <algorithm>

#include "game/game.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"

namespace {
constexpr double stepLength = Game::stepLength;
constexpr double mostBehind = 0.125;  // s: steps that are further behind the clock are skipped
// How much of a pending offset enters the clock with each step: in a second 50 ms.
constexpr double offsetPerStep = stepLength / 20;
}  // namespace

void PhysicsThreadManager::Start() {
    if (running || steppedByCaller) return;
    {
        const std::lock_guard lock(timeLock);
        clockBase = double(stepCount) * stepLength;
        performanceBase = platform::PerformanceTime();
        running = true;
    }
    thread = std::thread([this] { Run(); });
}

void PhysicsThreadManager::Stop() {
    Expect(!stepLock.IsHeldHere());  // the thread waits for this lock, and could not end
    {
        const std::lock_guard lock(timeLock);
        RebaseClock();  // stops the clock at the present time
        running = false;
    }
    if (thread.joinable()) thread.join();
    threadId = 0;
}

bool PhysicsThreadManager::IsCurrentThread() const { return threadId == platform::CurrentThreadId(); }

void PhysicsThreadManager::SetSteps(StepFunction a, StepFunction b) {
    const std::lock_guard lock(stepLock);
    stepA = std::move(a), stepB = std::move(b);
}

// --- clock ----------------------------------------------------------------------------------------

double PhysicsThreadManager::ClockTime() const {
    if (!running) return clockBase;
    return clockBase + (platform::PerformanceTime() - performanceBase) * rate * timeMultiplier;
}

void PhysicsThreadManager::RebaseClock() {
    clockBase = ClockTime();
    performanceBase = platform::PerformanceTime();
}

PhysicsThreadManager::Time PhysicsThreadManager::GetTime() const {
    const std::lock_guard lock(timeLock);
    return {ClockTime(), stepCount};
}

void PhysicsThreadManager::AdjustNetworkClock(double offset, double rateChange) {
    constexpr double mostRateChange = 0.0125, rateGain = 1.0 / 128, slowest = 0.985, fastest = 1.015;
    const std::lock_guard lock(timeLock);
    RebaseClock();
    clockAdjustment = offset;
    rate += std::clamp(rateChange, -mostRateChange, mostRateChange) * rateGain;
    rate = std::clamp(rate, slowest, fastest);
}

void PhysicsThreadManager::EndNetworkClock() {
    const std::lock_guard lock(timeLock);
    RebaseClock();
    clockAdjustment = 0;
    rate = 1;
}

void PhysicsThreadManager::SetTimeMultiplier(double factor) {
    const std::lock_guard lock(timeLock);
    RebaseClock();
    timeMultiplier = factor;
}

// --- steps ----------------------------------------------------------------------------------------

void PhysicsThreadManager::Run() {
    threadId = platform::CurrentThreadId();
    platform::SetThreadPriority(priority);
    const bool singleProcessor = platform::ProcessorCount() == 1;
    for (int64_t done = 0; running; ++done) {
        double behind, pace;
        {
            const std::lock_guard lock(timeLock);
            const double due = double(stepCount + 1) * stepLength;
            if (freeRun) {  // without pacing, the clock is set to the step that is due
                clockBase = due;
                performanceBase = platform::PerformanceTime();
            }
            behind = ClockTime() - due;
            pace = rate * timeMultiplier;
        }
        if (behind < 0) {
            // Short enough to see soon that the pace has changed, or that the thread shall end.
            constexpr double longestSleep = 4 * stepLength;
            platform::SleepMs(std::min(-behind / pace, longestSleep) * 1000);
            if (-behind / pace > longestSleep) continue;
        }
        const std::lock_guard lock(stepLock);
        if (behind > mostBehind) SkipSteps(behind);
        RunStep();
        constexpr int64_t stepsPerRest = 8;
        if (singleProcessor && done % stepsPerRest == 0) platform::SleepMs(1);
    }
}

void PhysicsThreadManager::RunStepNow() {
    const std::lock_guard lock(stepLock);
    const double corrected = clockBase - double(stepCount) * stepLength + (rate - 1) * stepLength;
    clockBase = double(stepCount + 1) * stepLength + corrected;
    threadId = platform::CurrentThreadId();
    RunStep();
    threadId = 0;
}

void PhysicsThreadManager::SkipSteps(double behind) {
    // The player's car moves in every step, the others in every eighth. Only multiples of eight are skipped,
    // so that neither gains on the other.
    constexpr int32_t stepsPerTick = 8;
    const int32_t skipped = int32_t(behind / stepLength) / stepsPerTick * stepsPerTick;
    if (stepA && !game->IsPaused()) game->AdvanceStepCounter(skipped);
    const std::lock_guard lock(timeLock);
    stepCount += skipped;
}

void PhysicsThreadManager::RunStep() {
    const double start = platform::PerformanceTime();
    if (stepA) stepA();
    hwInput->Sample(stepLength, GetTime().seconds);
    if (stepB) stepB();

    int64_t number;
    {
        const std::lock_guard lock(timeLock);
        const double pending = clockAdjustment;
        const double share = std::clamp(pending, -offsetPerStep, offsetPerStep);
        clockBase += share;
        clockAdjustment = pending - share;
        number = ++stepCount;
    }
    if (!netComm->IsServer()) game->OnStepCounted(number);

    const double duration = platform::PerformanceTime() - start;
    stepDurations[size_t(number) % stepDurations.size()] = uint8_t(std::min(duration * 1000, 255.0));
    constexpr float smoothing = 0.00375f, highestLoad = 2;
    const float old = load;
    load = std::clamp(old + (float(duration / stepLength) - old) * smoothing, 0.f, highestLoad);
}

bool HoldsSteps() {
    return !physicsThread || physicsThread->stepLock.IsHeldHere() || !physicsThread->running ||
           !game->IsRunning();
}
