// Time in the session layer: its own clock, the estimate of the host's, and what pings have measured.
#pragma once

#include <map>
#include <mutex>

#include "net/session/protocol.h"

class NetClock {
  public:
    explicit NetClock(std::function<double()> clock) : source(std::move(clock)), start(source()) {}
    [[nodiscard]] double GetTime() const { return source() - start; }  // s

  private:
    const std::function<double()> source;
    const double start;
};

// One question for the host's time at a time. Any thread may call.
class ClockSync {
  public:
    [[nodiscard]] uint32_t BeginRequest(double now);  // gives its id
    void TakeResponse(const SyncResponsePayload& response, double now);
    [[nodiscard]] std::optional<SyncResult> TakeResult(double now);
    void Reset();

  private:
    std::mutex mutex;
    uint32_t requestId = 0;
    std::optional<double> sendTime;    // none once it is answered
    std::optional<SyncResult> result;  // as of `receiveTime`
    double receiveTime = 0;
};

struct PingStats {
    int last = 0;  // ms, one way
    int64_t total = 0;
    int64_t count = 0;

    void RecordPing(int ms) { last = ms, total += ms, ++count; }
};
