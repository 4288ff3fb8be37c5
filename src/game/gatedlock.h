// A recursive lock with a gate. A loop that holds the lock all the time needs to give it up only for a moment
// between two passes: a waiting thread is sure to get it then.
#pragma once

#include <atomic>
#include <mutex>
#include <thread>

class GatedLock {
  public:
    void lock() {
        const std::thread::id self = std::this_thread::get_id();
        if (owner == self) {
            // Does not take the gate: the thread that holds the gate may be waiting for this one to unlock.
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
    // Lets a waiting thread in. For a loop that has locked once, not recursively.
    void Yield() {
        unlock();
        lock();
    }

  private:
    std::mutex gate;
    std::recursive_mutex inner;
    std::atomic<std::thread::id> owner;
    int depth = 0;  // how often the owner has locked; `inner` guards it
};
