// Packs small unreliable messages for one node into one datagram: each is a byte of length and its bytes.
#pragma once

#include "net/session/messagequeue.h"

class AppMessageAccumulator {
  public:
    static constexpr size_t capacity = 1024;
    static constexpr size_t maxEntrySize = 255;

    [[nodiscard]] size_t GetFill() const { return fill; }
    void Add(NetBytes payload, const SendOptions& options);  // it must fit
    bool Flush(int node, MessageQueue& outgoing);            // false when the queue was full
    void Reset() { fill = entries = 0; }

  private:
    std::array<uint8_t, capacity> buffer;
    size_t fill = 0, entries = 0;
    SendOptions firstOptions;
};

// One accumulator for each node of the session. Any thread may call.
class AppMessagePacker {
  public:
    AppMessagePacker(MessageQueue& queue, size_t maxSize) : outgoing(queue) { SetMaxSize(maxSize); }

    void SetMaxSize(size_t size);
    void SetNodes(const NodeSet& present);  // what waits for other nodes is dropped

    enum class Outcome { waiting, queued, queueFull };
    Outcome Add(NetBytes payload, const SendParams& to, const SendOptions& options);
    bool Flush(size_t minimumFill);  // true when something was queued

  private:
    std::mutex mutex;
    MessageQueue& outgoing;
    size_t maxSize = 0;  // bytes; the fill of several messages stays below it, a single one may be longer
    NodeSet nodes;
    std::array<AppMessageAccumulator, maxNodes> accumulators;
};

// Gives each of the packed messages to `take`. An entry that runs past the end of the payload is the end.
void SplitAccumulatedMessages(NetBytes payload, const std::function<void(NetBytes message)>& take);
