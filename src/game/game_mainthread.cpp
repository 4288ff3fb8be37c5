// Work that other threads hand over to the main thread.
#include "game/game.h"
#include "game/physicsthread.h"
#include "platform/system.h"

// Tasks from other threads queue up under `taskLock`, and `RunTasks` later runs them in the order
// of posting.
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
        // Released before the step lock is taken: a step posts while holding that one, so keeping
        // both here could deadlock.
        const std::lock_guard lock(taskLock);
        ready.swap(tasks);
    }
    // An empty pass does not wait for a running step.
    if (ready.empty()) return;
    const GameLock lock;
    const StepLock stepLock;
    for (const std::function<void()>& task : ready) task();
}
