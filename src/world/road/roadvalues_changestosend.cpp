// Chooses which of the road's values a host sends next: those that changed most, and in between the whole
// road in turn.
#include "world/road/roadvalues.h"

#include <functional>
#include <utility>

void RoadValues::Take(std::span<const RoadCell> cells) {
    vertexCount = cells.size();
    values.clear();
    values.reserve(vertexCount * RoadChannel::count);
    for (const RoadCell& cell : cells)
        for (const uint8_t byte : cell) values.emplace_back(byte);
}

void RoadValues::NoteChange(size_t vertex) {
    for (size_t channel = 0; channel < sums.size(); ++channel) {
        const RoadValue& value = At(channel, vertex);
        const int difference = value.GetSent() - value.GetByte();
        sums[channel] += difference * difference;
    }
    if (vertex != (sumsStart + stretch - 1) % vertexCount) return;
    for (size_t channel = 0; channel < sums.size(); ++channel)
        if (sums[channel] != 0) Enter({int(channel), std::exchange(sums[channel], 0), sumsStart});
    sumsStart = (vertex + 1) % vertexCount;
}

void RoadValues::Enter(const Change& change) {
    const auto place = std::ranges::upper_bound(mostChanged, change.sum, std::greater(), &Change::sum);
    if (place == mostChanged.end()) return;
    std::shift_right(place, mostChanged.end(), 1);
    *place = change;
}

size_t RoadValues::BuildPayload(std::span<uint8_t, GriplinePayload::longest> payload) {
    BitWriter bits(payload);
    const auto hasRoom = [&] { return bits.GetByteCount() < GriplinePayload::usualLength; };
    while (hasRoom()) {
        const Change largest = mostChanged.front();
        bits.Put(uint32_t(largest.channel), GriplineBlock::kindBits);
        if (largest.sum == 0) {
            do Sweep(bits);  // at least one block must follow the header
            while (hasRoom());
        } else {
            BuildGriplineBlock(largest.channel, largest.start, bits);
            *std::shift_left(mostChanged.begin(), mostChanged.end(), 1) = {};
            if (hasRoom()) Sweep(bits);
        }
    }
    return bits.GetByteCount();
}

void RoadValues::Sweep(BitWriter& bits) {
    BuildGriplineBlock(GriplineBlock::allChannels, sweepStart, bits);
    sweepStart = (sweepStart + stretch) % vertexCount;
}

// Large changes go out coarsely, in half the bits.
void RoadValues::BuildGriplineBlock(int kind, size_t start, BitWriter& bits) {
    constexpr int largestFineChange = 10, step = GriplineBlock::coarseStep;
    GriplineBlock block{.kind = kind, .start = uint32_t(start)};
    block.ForEachValue(vertexCount, [&](size_t, size_t vertex, size_t channel) {
        const RoadValue& value = At(channel, vertex);
        block.coarse |= std::abs(value.GetByte() - value.GetSent()) > largestFineChange;
    });
    block.ForEachValue(vertexCount, [&](size_t k, size_t vertex, size_t channel) {
        RoadValue& value = At(channel, vertex);
        block.values[k] =
            block.coarse ? uint8_t((value.GetByte() + step / 2) / step * step) : value.GetByte();
        value.SetSent(block.values[k]);
    });
    EncodeGriplineBlock(block, bits);
}
