#include "net/session/messagepacking.h"

#include "foundation/expect.h"

#include <algorithm>

void AppMessageAccumulator::Add(NetBytes payload, const SendOptions& options) {
    Expect(payload.size() <= maxEntrySize && fill + payload.size() < capacity);
    if (entries++ == 0) firstOptions = options;
    buffer[fill++] = uint8_t(payload.size());
    std::ranges::copy(payload, buffer.begin() + fill);
    fill += payload.size();
}

bool AppMessageAccumulator::Flush(int node, MessageQueue& outgoing) {
    const NetBytes packed(buffer.data(), fill);
    const SendParams to = SendParams::ToNode(node);
    const bool queued = entries == 1
                            ? outgoing.Push(NetMessageKind::appData, packed.subspan(1), to, firstOptions)
                            : outgoing.Push(NetMessageKind::accumulated, packed, to,
                                            {.priority = 1, .value = firstOptions.value});
    Reset();
    return queued;
}

void AppMessagePacker::SetMaxSize(size_t size) {
    const std::lock_guard lock(mutex);
    maxSize = std::min(size, AppMessageAccumulator::capacity);
}

void AppMessagePacker::SetNodes(const NodeSet& present) {
    const std::lock_guard lock(mutex);
    nodes = present;
    for (int id = 0; id < maxNodes; ++id)
        if (!nodes[id]) accumulators[id].Reset();
}

AppMessagePacker::Outcome AppMessagePacker::Add(NetBytes payload, const SendParams& to,
                                                const SendOptions& options) {
    const std::lock_guard lock(mutex);
    const NodeSet wanted = to.broadcast ? nodes : nodes & to.nodes;
    Outcome outcome = Outcome::waiting;
    for (size_t id = 0, left = wanted.count(); left > 0; ++id) {
        if (!wanted[id]) continue;
        --left;
        AppMessageAccumulator& accumulator = accumulators[id];
        if (accumulator.GetFill() > 0 && accumulator.GetFill() + payload.size() + 1 >= maxSize)
            outcome = std::max(outcome,
                               accumulator.Flush(int(id), outgoing) ? Outcome::queued : Outcome::queueFull);
        accumulator.Add(payload, options);
    }
    return outcome;
}

bool AppMessagePacker::Flush(size_t minimumFill) {
    const std::lock_guard lock(mutex);
    bool queued = false;
    for (int id = 0; id < maxNodes; ++id)
        if (accumulators[id].GetFill() >= std::max<size_t>(minimumFill, 1))
            queued |= accumulators[id].Flush(id, outgoing);
    return queued;
}

void SplitAccumulatedMessages(NetBytes payload, const std::function<void(NetBytes message)>& take) {
    while (!payload.empty() && payload[0] < payload.size()) {
        take(payload.subspan(1, payload[0]));
        payload = payload.subspan(1 + payload[0]);
    }
}
