#include "multiplayer/traffic/latency.h"

#include <numeric>

#include "game/settings/mpfile.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/playertable.h"
#include "multiplayer/traffic/throttle.h"
#include "racecontrol/field.h"

void NetStats::Reset() {
    total = {};
    for (int node = 0; node < maxNodes; ++node) ResetNode(node);
    slots.fill({});
    // A vehicle must stop colliding before it disappears, so it is shown for at least as long as it collides.
    mpFile->extrapolationTime.SetClamped(
        std::max(mpFile->extrapolationTime.current, mpFile->received.collisionFadeThreshold));
}

void NetStats::ResetNode(int node) {
    if (!IsNodeId(node)) return;
    nodes[size_t(node)] = {};
    const std::lock_guard guard(lock);
    samples[size_t(node)] = {};
}

void NetStats::ResetSlot(int slot) { slots[size_t(slot)] = {}; }

void NetStats::Advance(float step) {
    for (SlotStats& slot : slots) slot.followTimer += step;
    for (Samples& node : samples) node.timer += step;
}

void NetStats::CountReceived(GameEvent& event, float now) {
    constexpr float sampleInterval = 0.5f;  // s
    const auto count = [&](NodeCounts& counts) {
        counts.bytes += event.payloadLength + NetCommThrottle::messageHeaderSize;
        ++counts.messages;
    };
    if (event.category == EventCategory::location && event.type >= LocationEvent::ZipLocR &&
        event.type <= LocationEvent::LastSimpleLoc && event.slot < slots.size())
        slots[event.slot].followTimer = 0;
    count(total);
    if (IsNodeId(event.sender)) {
        count(nodes[size_t(event.sender)]);
        Samples& ages = samples[size_t(event.sender)];
        if (event.delivery != Delivery::reliable && ages.timer > sampleInterval) {
            const std::lock_guard guard(lock);
            ages.Add(now - event.time);
        }
    }
    const float reach = mpFile->extrapolationTime;
    event.time = std::clamp(event.time, now - 1.5f * reach, now + 0.5f * reach);
}

// The latency is the mean of the middle third, which neither a lucky nor a stuck message moves.
void NetStats::Samples::Add(float age) {
    timer = 0;
    ages[size_t(next)] =
        int16_t(RoundFloatToInt(std::clamp<float>(age * 999.99994f + 0.5f, INT16_MIN, INT16_MAX)));
    next = (next + 1) % capacity;
    count = std::min(count + 1, capacity);

    std::array sorted = ages;
    std::ranges::sort(std::span(sorted).first(size_t(count)));
    const int middle = std::max(1, int(float(count) * 0.334f));
    const auto first = sorted.begin() + (count - middle) / 2;
    latency = float(std::accumulate(first, first + middle, 0)) / float(middle) / 1000;
}

NetStats::Latency NetStats::GetSampledLatency(int node, bool requireFull) const {
    if (!IsNodeId(node)) return {};
    const std::lock_guard guard(lock);
    const Samples& ages = samples[size_t(node)];
    const bool full = ages.count == Samples::capacity;
    return full || !requireFull ? Latency{ages.latency, full} : Latency{};
}

NetStats::Latency NetStats::GetNodeLatency(int node, bool requireFull) const {
    if (!IsNodeId(node)) return {};
    const int slot = netComm->players->GetSlotOfNode(node);
    const bool drivenHere = slot < VehicleSlot::fieldCount
                                ? dynMan->slots[size_t(slot)].GetControlMode() != remoteVehicle
                                : node == netComm->GetLocalNodeId();
    return drivenHere ? Latency{0, true} : GetSampledLatency(node, requireFull);
}

void NetStats::UpdateSlotPriority(int slot, float previousTime) {
    const int owner = netComm->players->GetSlotOwner(slot);
    const float latency = owner == noNode ? 0 : std::clamp(GetSampledLatency(owner, true).seconds, 0.f, 1.f);
    const float delay = std::min(std::fabs(previousTime - field::Now()), 1.f) + latency;
    slots[size_t(slot)].followFactor = delay > 0 ? 2 / delay : 1;
}
