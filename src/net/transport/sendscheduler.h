// Decides which queued packet is sent next, and when: five weighted queues and a limit on the rate.
#pragma once

#include <functional>
#include <map>

#include "net/transport/packetbuffer.h"
#include "platform/system.h"

// Finds the pause between two sends that holds a rate.
class SendRateMeter {
  public:
    void SetTargetRate(double bitsPerSecond) { targetRate = bitsPerSecond; }  // 0: no limit
    void Record(size_t bytes, double sinceLastSend);
    [[nodiscard]] double GetDelay() const { return delay; }  // s

  private:
    class MovingAverage {
      public:
        double Add(double value);  // gives the mean of the last sixteen

      private:
        std::deque<double> values;
    };

    double targetRate = 0, delay = 0;
    MovingAverage rates, delays;
};

// Any thread may queue packets; a single one takes them.
class SendScheduler {
  public:
    static constexpr size_t queueCount = 5;

    explicit SendScheduler(std::function<double()> timeSource = platform::PerformanceTime)
        : clock(std::move(timeSource)), lastSend(clock()) {}

    bool Queue(const nTavik::Packet& packet);  // false when its priority names no queue
    void SetTargetRate(double bitsPerSecond);
    void Wait(int ms);  // until Next may have something, or Interrupt
    void Interrupt() { queued.Set(); }
    // The next packet, with its sequence number and header; none when nothing waits or it is too early.
    [[nodiscard]] std::unique_ptr<nTavik::Packet> Next();

  private:
    struct SendQueue {
        int weight;
        int skips = 0;  // how often it was passed over, up to its weight
        nTavik::PacketBuffer packets{8};
    };
    SendQueue* ChooseQueue();

    std::mutex mutex;
    std::array<SendQueue, queueCount> queues{{{1}, {4}, {16}, {64}, {256}}};
    tTavik::Event queued;
    SendRateMeter meter;
    const std::function<double()> clock;
    double lastSend;  // s
    std::map<NetAddress, uint32_t> lastSequence;
};
