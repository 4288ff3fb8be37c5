// The simulation time, and what the threads of the game hand over to each other.
#include "game/game.h"
#include "game/physicsthread.h"
#include "multiplayer/dedicated/dedicatedserver.h"
#include "multiplayer/netcomm.h"
#include "platform/system.h"

Game::Game() : mainThread(platform::CurrentThreadId()) {}

void Game::SetState(int32_t newState) {
    state = newState;
    netComm->OnGameStateChange(newState);
}

// --- simulation time ------------------------------------------------------------------------------

namespace {
// The clock that paces the steps, with the number of steps that it has counted.
PhysicsThreadManager::Time GetStepClock() {
    if (!netComm->IsServer()) return physicsThread->GetTime();
    const DedicatedServer::Clock clock = dedicatedServer->GetClock();
    return {clock.seconds, clock.tickCount};
}
}  // namespace

bool Game::IsStepThread() const {
    return netComm->IsServer() ? IsMainThread() : physicsThread->IsCurrentThread();
}

double Game::GetSimTime() const { return IsStepThread() ? simTime.load() : GetContinuousSimTime(); }

double Game::GetContinuousSimTime() const {
    if (paused) return pausedTime;
    return GetStepClock().seconds - double(stepCountOffset) * stepLength;
}

void Game::SetSimTime(double seconds) {
    stepCounter = int32_t(std::lround(seconds * stepsPerSecond));
    simTime = stepCounter * stepLength;
    pausedTime = simTime.load();
    OnStepCounted(GetStepClock().stepCount);
}

void Game::AdvanceStepCounter(int32_t steps) {
    stepCounter += steps;
    simTime = stepCounter * stepLength;
}

// --- work for the main thread ---------------------------------------------------------------------

bool Game::IsMainThread() const {
    return platform::CurrentThreadId() == mainThread && !physicsThread->IsCurrentThread();
}

void Game::RunOnMainThread(std::function<void()> task) {
    if (IsMainThread()) {
        const GameLock lock;
        const StepLock stepLock;
        task();
        return;
    }
    const std::lock_guard lock(taskLock);
    tasks.push_back(std::move(task));
}

void Game::RunTasks() {
    std::vector<std::function<void()>> ready;
    {
        const std::lock_guard lock(taskLock);
        ready.swap(tasks);
    }
    if (ready.empty()) return;
    const GameLock lock;
    const StepLock stepLock;
    for (const std::function<void()>& task : ready) task();
}
