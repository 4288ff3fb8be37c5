// The simulation time.
#include "game/game.h"
#include "game/physicsthread.h"
#include "multiplayer/dedicated/dedicatedserver.h"
#include "multiplayer/netcomm.h"
#include "platform/system.h"

// The thread that constructs the game is recorded as the main thread, so it matters where this is
// called.
Game::Game() : mainThread(platform::CurrentThreadId()) {}

void Game::SetState(int32_t newState) {
    state = newState;
    netComm->OnGameStateChange(newState);
}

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

// The step thread gets the time of its step, which stands still until the counter advances. Other
// threads get the running clock, so that motion is smooth between two steps.
double Game::GetSimTime() const { return IsStepThread() ? simTime.load() : GetContinuousSimTime(); }

double Game::GetContinuousSimTime() const {
    if (paused) return pausedTime;
    // The offset is a number of steps, which the step length turns into seconds of the clock.
    return GetStepClock().seconds - double(stepCountOffset) * stepLength;
}

void Game::SetSimTime(double seconds) {
    stepCounter = int32_t(std::lround(seconds * stepsPerSecond));
    simTime = stepCounter * stepLength;
    // Without this, a paused game would go on reporting the old time.
    pausedTime = simTime.load();
    OnStepCounted(GetStepClock().stepCount);
}

void Game::AdvanceStepCounter(int32_t steps) {
    stepCounter += steps;
    simTime = stepCounter * stepLength;
}
