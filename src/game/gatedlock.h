// A recursive lock with a gate: whoever waits gets its turn between two passes of a loop that gives the lock
// up for a moment only.
#pragma once

#include <atomic>
#include <mutex>
#include <thread>

class GatedLock {
  public:
    void lock() {
        const std::thread::id self = std::this_thread::get_id();
        if (owner == self) {
            // Not through the gate: there may stand somebody who waits for this very thread.
            inner.lock();
        } else {
            const std::lock_guard turn(gate);
            inner.lock();
            owner = self;
        }
        ++depth;
    }
    void unlock() {
        if (--depth == 0) owner = std::thread::id();
        inner.unlock();
    }
    bool IsHeldHere() const { return owner == std::this_thread::get_id(); }
    // For a loop that holds the lock once: lets a waiting thread in.
    void Yield() {
        unlock();
        lock();
    }

  private:
    std::mutex gate;
    std::recursive_mutex inner;
    std::atomic<std::thread::id> owner;
    int depth = 0;  // under the lock
};
