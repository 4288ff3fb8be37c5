// The authority's fine values of the road, and what it has told of them: the blocks that changed most go out
// first, and a slow sweep over all vertices refines them.
#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "world/road/griplinemessage.h"

class RoadValue {
  public:
    static constexpr int32_t full = 0xFFFFFF;

    explicit RoadValue(uint8_t byte) : value(byte * 0x010101u), sent(byte) {}
    int32_t Get() const { return value; }
    uint8_t GetByte() const { return uint8_t(value >> 16); }
    uint8_t GetSent() const { return sent; }
    void SetSent(uint8_t byte) { sent = byte; }

    void Add(float amount) {
        const double sum = Get() + double(amount) + 0.5;
        value = sum > 0 ? uint32_t(sum < full ? sum : full) : 0;
    }
    void Fill(float share) { Add(share * float(full - Get())); }  // adds a share of what is missing
    void Drain(float share) { Add(-share * float(Get())); }

  private:
    uint32_t value : 24, sent : 8;
};

class RoadValues {
  public:
    explicit RoadValues(std::span<const RoadCell> cells) { Take(cells); }
    void Take(std::span<const RoadCell> cells);  // as if they had just been sent

    size_t GetVertexCount() const { return vertexCount; }
    RoadValue& At(size_t channel, size_t vertex) { return values[vertex * RoadChannel::count + channel]; }

    void NoteChange(size_t vertex);  // to be called for each vertex in turn, again and again
    // Fills a cleared payload with the blocks that are sent next; returns its length.
    [[nodiscard]] size_t BuildPayload(std::span<uint8_t, GriplinePayload::longest> payload);

  private:
    static constexpr size_t stretch = GriplineBlock::size / RoadChannel::count;  // vertices
    struct Change {
        int channel = GriplineBlock::allChannels;
        int32_t sum = 0;  // of the squared differences from what was sent
        size_t start = 0;
    };

    void Enter(const Change& change);
    void BuildGriplineBlock(int kind, size_t start, BitWriter& bits);
    void Sweep(BitWriter& bits);

    size_t vertexCount = 0;
    std::vector<RoadValue> values;  // vertex after vertex
    std::array<int32_t, RoadChannel::count> sums{};
    size_t sumsStart = 0, sweepStart = 0;
    std::array<Change, 32> mostChanged;  // the largest first
};
