// The link to one peer: its TCP stream, with what waits at both ends of it, and its UDP address.
#pragma once

#include <algorithm>
#include <array>
#include <cstring>

#include "net/nettypes.h"
#include "net/session/allowance.h"

// Bytes of a stream that wait their turn. They always lie in one piece.
class StreamRing {
  public:
    static constexpr size_t capacity = 16384;

    [[nodiscard]] NetBytes Peek() const { return {bytes.data() + start, count}; }
    void Consume(size_t size) { start += size, count -= size; }

    // The free room; Commit tells how much of it was filled.
    [[nodiscard]] std::span<uint8_t> GetRoom() {
        std::memmove(bytes.data(), bytes.data() + start, count);
        start = 0;
        return std::span(bytes).subspan(count);
    }
    void Commit(size_t size) { count += size; }
    [[nodiscard]] bool Append(NetBytes added) {
        if (count + added.size() > capacity) return false;
        std::ranges::copy(added, GetRoom().begin());
        Commit(added.size());
        return true;
    }

  private:
    std::array<uint8_t, capacity> bytes;
    size_t start = 0, count = 0;
};

struct NetConnection {
    platform::Socket socket;
    platform::Endpoint tcpAddress, udpAddress;
    // This machine's address in the stream. Datagrams leave from it too: the peer drops those from any other,
    // such as that of a cable which is plugged in later.
    uint32_t ownAddress = platform::anyAddress;
    int node = noNode;        // none: a stranger so far
    bool dropFlag = false;    // nothing more is read or sent; maintenance will drop it
    bool closing = false;     // it is being dropped, or has been
    bool lineLost = false;    // the peer has begun to join anew: another connection may get his address
    bool hasBacklog = false;  // whole frames wait for room in the inbox; for the network thread alone
    Allowance allowance;      // what a host's client may still send
    bool isTrusted = false;   // what this client sends is not counted
    double begun = 0;         // s
    double lastActivity = 0;  // s
    double lastPing = 0;      // s
    StreamRing incoming, outgoing;

    [[nodiscard]] bool HasNode() const { return node != noNode; }
    [[nodiscard]] bool HasAddress(platform::Endpoint address) const {
        return address == udpAddress || address == tcpAddress;
    }
};
