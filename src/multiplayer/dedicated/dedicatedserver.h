// The program as a server without a player.
#pragma once

#include <cstdint>

class DedicatedServer {
  public:
    struct Clock {
        double seconds = 0;
        int64_t tickCount = 0;
    };
    Clock GetClock() const;  // any thread
};
inline DedicatedServer* dedicatedServer = nullptr;
