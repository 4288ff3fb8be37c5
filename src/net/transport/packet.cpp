#include "net/transport/packet.h"

#include <algorithm>

#include "foundation/bytestream.h"

namespace nTavik {

namespace {

constexpr uint32_t largestSequence = 0x7FFFFFFF;

// Writes the words at the offset, and gives the offset after them.
template <class... T>
size_t PutWords(std::span<uint8_t> data, size_t offset, const T&... words) {
    ByteWriter writer;
    writer.Put(words...);
    std::ranges::copy(writer.bytes, data.begin() + offset);
    return offset + writer.bytes.size();
}

}  // namespace

void Packet::Reset() {
    data.fill(0);
    length = 0;
    kindFlags = 0;
    priority = normalPriority;
}

bool Packet::SetData(std::span<const uint8_t> bytes, uint32_t flags) {
    if (bytes.size() > capacity) return false;
    std::ranges::copy(bytes, data.begin());
    length = bytes.size();
    if (flags != 0) kindFlags = flags;
    priority = normalPriority;
    return true;
}

size_t ReliablePacket::WriteHeader() { return PutWords(data, 0, sequence, reliableFlags); }

size_t ReliablePacket::ReadHeader() {
    ByteReader reader(data);
    reader.Get(sequence, reliableFlags);
    if (sequence > largestSequence) sequence -= largestSequence;
    return reader.Position();
}

size_t RTNPacket::WriteHeader() { return PutWords(data, ReliablePacket::WriteHeader(), integer, reals); }

size_t RTNPacket::ReadHeader() {
    ByteReader reader(data);
    reader.Seek(ReliablePacket::ReadHeader());
    reader.Get(integer, reals);
    return reader.Position();
}

}  // namespace nTavik
