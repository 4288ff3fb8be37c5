#include "net/session/messagequeue.h"

#include <algorithm>

NetMessage& MessageRing::Append() {
    if (count == places.size()) {
        constexpr size_t firstSize = 16;
        std::rotate(places.begin(), places.begin() + start, places.end());
        start = 0;
        places.resize(std::max(firstSize, 2 * count));
    }
    return (*this)[count++];
}

bool MessageQueue::Push(NetMessageKind kind, NetBytes payload, const SendParams& to,
                        const SendOptions& options, int attempts) {
    const std::lock_guard lock(mutex);
    if (ring.GetCount() >= capacity) return false;
    NetMessage& message = ring.Append();
    message.kind = kind;
    message.options = options;
    constexpr size_t usualDatagram = 512;  // bytes: with this room, the reused place need not grow later
    message.payload.reserve(usualDatagram);
    message.payload.assign(payload.begin(), payload.end());
    message.destinations = to;
    message.attempts = attempts;
    return true;
}

bool MessageQueue::Pop(NetMessage& message) {
    const std::lock_guard lock(mutex);
    if (ring.GetCount() == 0) return false;
    std::swap(message, ring[0]);
    ring.DropFront();
    return true;
}

size_t MessageQueue::GetCount() {
    const std::lock_guard lock(mutex);
    return ring.GetCount();
}

void MessageQueue::Clear() {
    const std::lock_guard lock(mutex);
    ring.Truncate(0);
}

bool AppDataInbox::HasRoom(int sender, bool reliable) {
    const std::lock_guard lock(mutex);
    return waiting[sender][reliable] < share;
}

void AppDataInbox::Push(int sender, NetBytes payload, bool reliable) {
    const std::lock_guard lock(mutex);
    if (waiting[sender][reliable] >= share) return;
    ++waiting[sender][reliable];
    NetMessage& message = ring.Append();
    message.sender = sender;
    message.options.reliable = reliable;
    message.payload.assign(payload.begin(), payload.end());
}

ReceivedAppData AppDataInbox::Pop(std::span<uint8_t> buffer) {
    const std::lock_guard lock(mutex);
    if (ring.GetCount() == 0) return {};
    const NetMessage& message = ring[0];
    ring.DropFront();
    --waiting[message.sender][message.options.reliable];
    if (message.payload.empty()) return {NetResult::failed, 0, message.sender};
    if (message.payload.size() > buffer.size()) return {NetResult::bufferTooSmall, 0, message.sender};
    std::ranges::copy(message.payload, buffer.begin());
    return {NetResult::ok, message.payload.size(), message.sender};
}

void AppDataInbox::Forget(int sender) {
    const std::lock_guard lock(mutex);
    size_t kept = 0;
    for (size_t i = 0; i < ring.GetCount(); ++i) {
        if (ring[i].sender == sender) continue;
        if (kept != i) std::swap(ring[kept], ring[i]);
        ++kept;
    }
    ring.Truncate(kept);
    waiting[sender] = {};
}

void AppDataInbox::Clear() {
    const std::lock_guard lock(mutex);
    ring.Truncate(0);
    waiting = {};
}
