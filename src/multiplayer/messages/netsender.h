// Everything that a node sends leaves through here, on request over an imitation of a poor connection.
#pragma once

#include <atomic>
#include <list>
#include <mutex>

#include "game/events/gameevent.h"
#include "multiplayer/netcomm.h"

struct MessageRule;

struct SimulatedInternet {
    static constexpr float longestDelay = 10;                   // s
    float clockJitter = 0, minimumDelay = 0, maximumDelay = 0;  // s
    float loss = 0;                                             // 0 to 1

    bool operator==(const SimulatedInternet&) const = default;
    bool HoldsMessages() const { return minimumDelay != 0 || maximumDelay != 0 || loss != 0; }
    [[nodiscard]] GameEvent MakeEvent() const;  // tells the other nodes these conditions
    static SimulatedInternet Read(const GameEvent& event);
};

class NetSender {
  public:
    void Reset();                                                     // called when the session has been left
    void SendEvent(const GameEvent& event, SendKind kind, int node);  // any thread
    void SendPass();                                                  // called from `NetComm::StepSend`

    [[nodiscard]] SimulatedInternet GetSimulatedInternet() const;
    void SetSimulatedInternet(const GameEvent& event);
    void SendHeldEvents();  // all that the imitation holds back, due or not
    [[nodiscard]] uint32_t TakeBytesSent() { return bytesSent.exchange(0); }

    static constexpr double fewestLocations = 4, mostLocations = 635;  // of a vehicle, in a second
    std::atomic<double> locationSendInterval{1 / fewestLocations};     // s, on a client
    void UpdateLocationSendInterval(uint8_t hostRateCode, int drivers);

  private:
    struct Delayed {
        GameEvent event;
        SendKind kind;
        int node;
        float due;  // s of simulation time
    };
    void SendQueuedEvent(const GameEvent& event, SendKind kind, int node);
    void DelayedSend(const GameEvent& event, SendKind kind, int node);
    void SendDueEvents(bool all);
    void SendToHost(const GameEvent& event, const MessageRule& rule);
    static void ServeClients();

    std::atomic<uint32_t> bytesSent{0};
    std::atomic<bool> imitating{false};
    mutable std::mutex lock;  // guards the imitation
    SimulatedInternet simulated;
    std::list<Delayed> delayed;  // the earliest first
};
