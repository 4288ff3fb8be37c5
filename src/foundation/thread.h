// Worker threads and the synchronisation objects that the network, web and transport threads stand on.
// Times are milliseconds, -1 without limit.
#pragma once

#include <atomic>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

namespace tTavik {

// A signal that stays set until it is reset. A new one is not set.
class Event {
  public:
    void Set();
    void Reset();
    bool Wait(int ms = -1);  // true when it was signalled in time

  private:
    std::mutex state;
    std::condition_variable changed;
    bool signalled = false;
};

// A worker whose function is: if (Enter()) { while (KeepRunning()) ...; Leave(); }
class Thread {
  public:
    using Function = std::function<void(Thread&)>;

    Thread() = default;
    explicit Thread(Function f) : function(std::move(f)) {}
    virtual ~Thread();
    Thread(const Thread&) = delete;
    Thread& operator=(const Thread&) = delete;

    bool Start();  // returns once the function has called Enter; false when it runs already

    // Called by the worker's function itself.
    bool Enter();
    bool KeepRunning();
    void Leave();

    // Called by any thread.
    bool SetWaitInterval(int ms);  // how long the next KeepRunning waits; only while running
    bool Wake();                   // ends the wait in KeepRunning
    bool Stop(int ms = -1);        // asks the function to end and waits for it
    bool IsRunning() const { return running; }
    bool WaitFinished(int ms = -1);

  private:
    Event stop, started, finished;
    Function function;
    std::thread worker;
    std::atomic<bool> running{false};
    std::atomic<int> waitInterval{0};  // ms, 0 none
};

}  // namespace tTavik
