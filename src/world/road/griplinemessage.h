// How the road's state travels in events: a stream of bits, the lowest of a byte first, that holds run-length
// coded blocks of 160 values.
//
// A block of one channel has a header and is followed by a block of all channels without one. After a header
// for all channels, all further blocks have all channels and no header.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

#include "world/road/roadcell.h"

class BitWriter {
  public:
    explicit BitWriter(std::span<uint8_t> cleared) : bytes(cleared) {}
    void Put(uint32_t value, int bits);  // bits that do not fit are lost
    size_t GetPosition() const { return position; }
    size_t GetByteCount() const { return (position + 7) / 8; }

  private:
    std::span<uint8_t> bytes;
    size_t position = 0;
};

// Reading past the end gives zeroes and marks the reader as failed.
class BitReader {
  public:
    explicit BitReader(std::span<const uint8_t> data) : bytes(data) {}
    uint32_t Get(int bits);  // up to 24
    bool Failed() const { return position > bytes.size() * 8; }
    bool AtEnd() const { return (position + 7) / 8 >= bytes.size(); }

  private:
    std::span<const uint8_t> bytes;
    size_t position = 0;
};

struct GriplineBlock {
    static constexpr int size = 160;
    static constexpr int allChannels = RoadChannel::count;  // a kind of block; the others are the channels
    static constexpr int kindBits = 3, startBits = 21;
    static constexpr int coarseStep = 17;

    int kind = allChannels;
    uint32_t start = 0;   // vertex
    bool coarse = false;  // four bits for each value: all are multiples of `coarseStep`
    std::array<uint8_t, size> values{};

    // Calls `visit(index of the value, vertex, channel)`. After the last vertex comes the first.
    template <class Visit>
    void ForEachValue(size_t vertexCount, Visit visit) const {
        const int channels = kind == allChannels ? int(RoadChannel::count) : 1, length = size / channels;
        for (int row = 0; row < channels; ++row) {
            size_t vertex = start;
            for (int k = 0; k < length; ++k) {
                visit(size_t(row * length + k), vertex, size_t(kind == allChannels ? row : kind));
                if (++vertex == vertexCount) vertex = 0;
            }
        }
    }
};

// `EncodeGriplineBlock` and `DecodeGriplineBlock` leave out the block's kind, which stands in the header
// before it.
void EncodeGriplineBlock(const GriplineBlock& block, BitWriter& bits);
[[nodiscard]] bool DecodeGriplineBlock(BitReader& bits, GriplineBlock& block);

// The blocks of an event, one after the other.
class GriplinePayload {
  public:
    static constexpr size_t usualLength = 192, longest = 384;  // bytes

    GriplinePayload(std::span<const uint8_t> payload, size_t roadVertices);
    [[nodiscard]] const GriplineBlock* Next();  // null at the end, or at the first damage
    [[nodiscard]] bool IsSound();               // false when any block is damaged; reads all that is left

  private:
    BitReader bits;
    size_t vertexCount;
    GriplineBlock block;
    bool damaged;
    bool headerFollows = true, inPairs = true;
};
