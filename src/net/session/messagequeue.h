// Messages on their way between the caller and the network thread. The queues are bounded, may be used from
// any thread, and reuse their places: once they have grown they allocate nothing.
#pragma once

#include <array>
#include <mutex>

#include "net/session/protocol.h"

struct NetMessage {
    NetMessageKind kind = NetMessageKind::appData;
    SendOptions options;
    std::vector<uint8_t> payload;
    SendParams destinations;
    int sender = noNode;
    int attempts = 0;       // failed ones
    double retryDelay = 0;  // s
};

// A queue without a lock of its own.
class MessageRing {
  public:
    [[nodiscard]] size_t GetCount() const { return count; }
    NetMessage& operator[](size_t index) { return places[(start + index) % places.size()]; }
    NetMessage& Append();  // a used place, to be overwritten
    // An empty ring begins at its first place again, so that one which has once grown large goes on using few
    // places.
    void DropFront() { start = --count > 0 ? (start + 1) % places.size() : 0; }
    void Truncate(size_t kept) { count = kept; }

  private:
    std::vector<NetMessage> places;
    size_t start = 0, count = 0;
};

class MessageQueue {
  public:
    // Room for a round in which every node is told of every other.
    static constexpr size_t capacity = 65536;

    // False when it is full.
    bool Push(NetMessageKind kind, NetBytes payload, const SendParams& to, const SendOptions& options,
              int attempts = 0);
    [[nodiscard]] bool Pop(NetMessage& message);
    [[nodiscard]] size_t GetCount();
    void Clear();

  private:
    std::mutex mutex;
    MessageRing ring;
};

// Received App Data. Each node has its own share, so that one which floods crowds out nobody else.
class AppDataInbox {
  public:
    static constexpr int share = 1024;  // messages that wait, for reliable and unreliable ones each

    [[nodiscard]] bool HasRoom(int sender, bool reliable);
    void Push(int sender, NetBytes payload, bool reliable);  // dropped when there is no room
    [[nodiscard]] ReceivedAppData Pop(std::span<uint8_t> buffer);
    void Forget(int sender);
    void Clear();

  private:
    std::mutex mutex;
    MessageRing ring;
    std::array<std::array<int, 2>, maxNodes> waiting{};  // by sender and reliability
};
