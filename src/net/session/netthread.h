// A thread that works in passes, within which it sleeps on its sockets, and can be made to rest between two.
#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

#include "platform/sockets.h"

class NetThread {
  public:
    ~NetThread() { Stop(); }

    // The function is `while (NextPass()) ...`. It begins suspended.
    void Start(std::function<void()> function);
    [[nodiscard]] bool NextPass();
    void Stop();
    void Suspend();  // returns when the thread rests
    void Resume();
    void Wake() { waiter.Wake(); }

    platform::SocketWaiter waiter;  // on which the function sleeps

  private:
    std::mutex mutex;
    std::condition_variable changed;
    bool suspended = true, stopping = false, working = false;
    std::thread worker;
};
