// Keeps a client's simulation clock with the server's: small differences are bled in, large ones jumped.
// Simulation thread, except where said.
#pragma once

#include <atomic>
#include <cfloat>

class ServerClock {
  public:
    void Init();         // called for each track: forgets the round trips
    void Restart();      // called when a client's session begins
    void RequestSoon();  // called after a sync notification or a change of session
    void SyncTime(float step);
    void SendSyncRequest() const;
    // `serverTime` must be of the session that this node is in.
    void ApplyEstimate(double serverTime, float roundTrip);

    // s; also for the main thread.
    std::atomic<float> lastRoundTrip{0}, smallestRoundTrip{FLT_MAX};

  private:
    static constexpr float syncInterval = 10;  // s
    void Jump(double serverTime, double localTime);
    void Bleed(double serverTime, double difference);

    float countdown = syncInterval;                               // s
    double lastHardSync = 0, lastTarget = 0, lastDifference = 0;  // s
    bool waitingMessageRemoved = false;
};
