#include "net/transport/packetbuffer.h"

namespace nTavik {

void PacketBuffer::Push(const Packet& packet, bool signal) {
    const std::lock_guard lock(mutex);
    while (packets.size() > capacity) packets.pop_front();
    packets.push_back(packet.Clone());
    if (signal) pushed.Set();
}

size_t PacketBuffer::Count() const {
    const std::lock_guard lock(mutex);
    return packets.size();
}

std::unique_ptr<Packet> PacketBuffer::PopFront() {
    const std::lock_guard lock(mutex);
    if (packets.empty()) return nullptr;
    std::unique_ptr<Packet> oldest = std::move(packets.front());
    packets.pop_front();
    return oldest;
}

bool PacketBuffer::Wait(int ms) {
    if (!pushed.Wait(ms)) return false;
    pushed.Reset();
    return true;
}

}  // namespace nTavik
