#include "foundation/thread.h"

#include <chrono>

namespace tTavik {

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
    const auto isSignalled = [&] { return signalled; };
    if (ms >= 0) return changed.wait_for(lock, std::chrono::milliseconds(ms), isSignalled);
    changed.wait(lock, isSignalled);
    return true;
}

Thread::~Thread() {
    Stop();
    if (worker.joinable()) worker.join();
}

bool Thread::Start() {
    if (running || !function) return false;
    if (worker.joinable()) worker.join();
    stop.Reset(), started.Reset(), finished.Reset();
    worker = std::thread([this] { function(*this); });
    started.Wait();
    return true;
}

bool Thread::Enter() {
    if (running) return false;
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
