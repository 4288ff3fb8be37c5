#include "net/transport/sendscheduler.h"

#include <algorithm>
#include <cmath>
#include <numeric>

double SendRateMeter::MovingAverage::Add(double value) {
    constexpr size_t window = 16;
    if (values.size() == window) values.pop_front();
    values.push_back(value);
    return std::accumulate(values.begin(), values.end(), 0.0) / double(values.size());
}

void SendRateMeter::Record(size_t bytes, double sinceLastSend) {
    if (targetRate <= 0) {
        delay = 0;
        return;
    }
    constexpr double correction = 0.01;  // change of the delay, as a share of the time between two sends
    constexpr double shortestTime = 1e-9;
    const double rate = rates.Add(double(bytes) * 8 / std::max(sinceLastSend, shortestTime));
    if (rate == targetRate) return;
    const double wanted =
        std::max(delay + (rate > targetRate ? correction : -correction) * sinceLastSend, 0.0);
    const double mean = delays.Add(wanted);
    delay = wanted == 0 ? 0 : mean;
}

bool SendScheduler::Queue(const nTavik::Packet& packet) {
    if (packet.priority >= queueCount) return false;
    const std::lock_guard lock(mutex);
    queues[packet.priority].packets.Push(packet, false);
    queued.Set();
    return true;
}

void SendScheduler::SetTargetRate(double bitsPerSecond) {
    const std::lock_guard lock(mutex);
    meter.SetTargetRate(bitsPerSecond);
}

void SendScheduler::Wait(int ms) {
    {
        // A packet that the rate limit has held back gives no second signal: wait no longer than until it may
        // go.
        const std::lock_guard lock(mutex);
        if (ChooseQueue())
            ms = std::clamp(int(std::ceil((lastSend + meter.GetDelay() - clock()) * 1000)), 0, ms);
    }
    if (queued.Wait(ms)) queued.Reset();
}

// The queue that was passed over most often in proportion to its weight; among equals the one of the highest
// number. Null when all are empty.
SendScheduler::SendQueue* SendScheduler::ChooseQueue() {
    SendQueue* chosen = nullptr;
    const auto score = [](const SendQueue& queue) { return double(queue.skips) / queue.weight; };
    for (SendQueue& queue : queues)
        if (queue.packets.Count() > 0 && (!chosen || score(queue) >= score(*chosen))) chosen = &queue;
    return chosen;
}

std::unique_ptr<nTavik::Packet> SendScheduler::Next() {
    const std::lock_guard lock(mutex);
    const double now = clock(), sinceLastSend = now - lastSend;
    SendQueue* chosen = ChooseQueue();
    if (!chosen || sinceLastSend < meter.GetDelay()) return nullptr;
    for (SendQueue& queue : queues)
        if (queue.packets.Count() > 0 && queue.skips < queue.weight) ++queue.skips;
    chosen->skips = 0;

    std::unique_ptr<nTavik::Packet> packet = chosen->packets.PopFront();
    if (packet->IsReliable()) packet->SetSequence(++lastSequence[packet->destination]);
    packet->WriteHeader();
    meter.Record(packet->GetLength(), sinceLastSend);
    lastSend = now;
    return packet;
}
