// A bounded queue of packet copies between two threads. When it is full the oldest goes.
#pragma once

#include <deque>
#include <mutex>

#include "foundation/thread.h"
#include "net/transport/packet.h"

namespace nTavik {

class PacketBuffer {
  public:
    explicit PacketBuffer(size_t size) : capacity(size) {}  // it holds one more than that

    void Push(const Packet& packet, bool signal);
    [[nodiscard]] size_t Count() const;
    std::unique_ptr<Packet> PopFront();  // none when it is empty
    // Waits until a packet is pushed with a signal. True at once when that has happened since the last true
    // answer.
    bool Wait(int ms);

  private:
    const size_t capacity;
    mutable std::mutex mutex;
    std::deque<std::unique_ptr<Packet>> packets;
    tTavik::Event pushed;
};

}  // namespace nTavik
