// A recursive lock with a gate: whoever waits gets its turn between two passes of a loop that gives the lock
// up for a moment only.
#pragma once

#include <mutex>

class GatedLock {
  public:
    void lock() {
        const std::lock_guard turn(gate);
        inner.lock();
    }
    void unlock() { inner.unlock(); }
    // For a loop that holds the lock once: lets a waiting thread in.
    void Yield() {
        inner.unlock();
        gate.lock();
        gate.unlock();
        inner.lock();
    }

  private:
    std::mutex gate;
    std::recursive_mutex inner;
};
