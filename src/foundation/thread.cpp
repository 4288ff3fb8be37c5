#include "foundation/thread.h"

#include <chrono>

namespace tTavik {

namespace {

template <class Condition>
bool WaitFor(std::condition_variable& variable, std::unique_lock<std::mutex>& lock, int ms,
             Condition condition) {
    if (ms >= 0) return variable.wait_for(lock, std::chrono::milliseconds(ms), condition);
    variable.wait(lock, condition);
    return true;
}

}  // namespace

bool Mutex::Lock(int ms) {
    std::unique_lock lock(state);
    const std::thread::id self = std::this_thread::get_id();
    if (!WaitFor(freed, lock, ms, [&] { return depth == 0 || owner == self; })) return false;
    owner = self;
    ++depth;
    return true;
}

bool Mutex::Unlock() {
    const std::lock_guard lock(state);
    if (depth == 0 || owner != std::this_thread::get_id()) return false;
    if (--depth == 0) freed.notify_one();
    return true;
}

void Mutex::UnlockAll() {
    while (Unlock()) {
    }
}

void Event::Set() {
    const std::lock_guard lock(state);
    signalled = true;
    changed.notify_all();
}
void Event::Reset() {
    const std::lock_guard lock(state);
    signalled = false;
}
bool Event::Wait(int ms) {
    std::unique_lock lock(state);
    return WaitFor(changed, lock, ms, [&] { return signalled; });
}

Thread::~Thread() {
    Stop();
    if (worker.joinable()) worker.join();
}

bool Thread::Start() {
    if (running || !function) return false;
    if (worker.joinable()) worker.join();
    mutex.UnlockAll();
    stop.Reset(), started.Reset(), finished.Reset();
    worker = std::thread([this] { function(*this); });
    started.Wait();
    return true;
}

bool Thread::Enter() {
    if (running) return false;
    mutex.Lock();
    running = true;
    started.Set();
    return true;
}

bool Thread::KeepRunning() {
    const int interval = waitInterval;
    if (running && interval > 0) {
        stop.Wait(interval);
        waitInterval = 0;
    }
    return running;
}

void Thread::Leave() {
    running = false;
    mutex.UnlockAll();
    finished.Set();
}

bool Thread::SetWaitInterval(int ms) {
    if (!running || ms == 0) return false;
    stop.Reset();  // an earlier wake must not end the new wait
    waitInterval = ms;
    if (!running) stop.Set();  // Stop came in between: its signal must not be lost
    return true;
}

bool Thread::Wake() {
    if (!running || waitInterval == 0) return false;
    waitInterval = 0;
    stop.Set();
    return true;
}

bool Thread::Stop(int ms) {
    if (!worker.joinable()) return true;
    running = false;
    waitInterval = 0;
    stop.Set();
    return finished.Wait(ms);
}

bool Thread::WaitFinished(int ms) { return finished.Wait(ms); }

}  // namespace tTavik
