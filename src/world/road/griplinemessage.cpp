/*
 * Packs blocks of road values into a stream of bits and takes them out again. A block is its
 * start, a bit for fine or coarse values, and then segments, each either a run of one value or a
 * row of single ones. Encoder and decoder work out from the position which fields are present and
 * how wide they are, so a change to one needs the same change in the other. GriplinePayload walks
 * through a received stream and hands out one block at a time, in a member that the next call
 * overwrites.
 */
#include "world/road/griplinemessage.h"

#include <algorithm>

// Writes the lowest bit first. Bits are only ever set, so the bytes must be zero beforehand; what
// does not fit is dropped.
void BitWriter::Put(uint32_t value, int bits) {
    for (int bit = 0; bit < bits && position < bytes.size() * 8; ++bit, ++position)
        bytes[position / 8] |= uint8_t((value >> bit & 1) << position % 8);
}

// Gathers the bytes touched and shifts the value down: 8 bits from position 6 come from bytes 0
// and 1, shifted by 6. Shift and width together must not exceed 32 bits. A read past the end gives
// 0.
uint32_t BitReader::Get(int bits) {
    const size_t first = position / 8, shift = position % 8;
    position += size_t(bits);
    if (Failed()) return 0;
    uint32_t word = 0;
    for (size_t at = first; at * 8 < position; ++at) word |= uint32_t(bytes[at]) << (at - first) * 8;
    return word >> shift & ((1u << bits) - 1);
}

namespace {

constexpr int size = GriplineBlock::size;
// A full group says that another follows. A length of 16 is therefore written as 15 and then 0,
// since the reader stops only at a group other than 15.
constexpr int anotherGroup = 15;

int GetValueBits(const GriplineBlock& block) { return block.coarse ? 4 : 8; }
int GetValueStep(const GriplineBlock& block) { return block.coarse ? GriplineBlock::coarseStep : 1; }
int GetShortestRun(const GriplineBlock& block) { return block.coarse ? 4 : 3; }
// Whether a segment's length is written. Near the end, where two segments have no room, one takes all that is
// left.
bool HasLength(const GriplineBlock& block, int position) { return GetShortestRun(block) < size - position; }
int GetGroupBits(int largest) { return largest > 7 ? 4 : largest > 3 ? 3 : 2; }

// Writes a length, less one, in groups of bits that are no wider than the rest of the block needs.
void PutLength(BitWriter& bits, int position, int length) {
    int largest = size - 1 - position, rest = length - 1;
    for (; rest >= anotherGroup; rest -= anotherGroup, largest -= anotherGroup)
        bits.Put(anotherGroup, GetGroupBits(largest));
    bits.Put(uint32_t(rest), GetGroupBits(largest));
}

int GetLength(BitReader& bits, int position) {
    int length = 1;
    // This ends on damaged input too: a failed read gives 0, and once 7 or less is left the groups
    // are too narrow to hold 15.
    for (int largest = size - 1 - position;; largest -= anotherGroup) {
        const int group = int(bits.Get(GetGroupBits(largest)));
        length += group;
        if (group != anotherGroup) return length;
    }
}

int CountEqual(const GriplineBlock& block, int position) {
    int end = position + 1;
    while (end < size && block.values[size_t(end)] == block.values[size_t(position)]) ++end;
    return end - position;
}

}  // namespace

void EncodeGriplineBlock(const GriplineBlock& block, BitWriter& bits) {
    bits.Put(block.start, GriplineBlock::startBits);
    bits.Put(!block.coarse, 1);
    const auto startsRun = [&](int position) { return CountEqual(block, position) >= GetShortestRun(block); };
    for (int position = 0; position < size;) {
        const bool run = startsRun(position);
        int length = run ? CountEqual(block, position) : 1;
        while (!run && position + length < size && !startsRun(position + length)) ++length;

        // The last position needs no flag, as a run of one and a single value are the same.
        if (position < size - 1) bits.Put(run, 1);
        if (HasLength(block, position)) PutLength(bits, position, length);
        // A run writes its value once. In a coarse block the division drops the remainder, so just
        // multiples of coarseStep come back unchanged.
        for (int k = 0; k < (run ? 1 : length); ++k)
            bits.Put(uint32_t(block.values[size_t(position + k)] / GetValueStep(block)), GetValueBits(block));
        position += length;
    }
}

bool DecodeGriplineBlock(BitReader& bits, GriplineBlock& block) {
    block.start = bits.Get(GriplineBlock::startBits);
    block.coarse = bits.Get(1) == 0;
    const auto getValue = [&] { return uint8_t(int(bits.Get(GetValueBits(block))) * GetValueStep(block)); };
    for (int position = 0; position < size && !bits.Failed();) {
        const bool run = position < size - 1 && bits.Get(1);
        const int length = HasLength(block, position) ? GetLength(bits, position) : size - position;
        // A length from the stream may be anything, and a longer one would write beyond the
        // block's values.
        if (length > size - position) return false;
        if (run)
            std::fill_n(block.values.begin() + position, length, getValue());
        else
            std::generate_n(block.values.begin() + position, length, getValue);
        position += length;
    }
    return !bits.Failed();
}

GriplinePayload::GriplinePayload(std::span<const uint8_t> payload, size_t roadVertices)
    : bits(payload), vertexCount(roadVertices), damaged(payload.size() > longest) {}

const GriplineBlock* GriplinePayload::Next() {
    if (damaged || bits.AtEnd()) return nullptr;
    block.kind = headerFollows ? int(bits.Get(GriplineBlock::kindBits)) : GriplineBlock::allChannels;
    if (headerFollows && block.kind == GriplineBlock::allChannels) inPairs = false;
    // While inPairs holds, blocks with a written kind alternate with blocks that have none and
    // count as allChannels. A written allChannels ends the pairs, and no kind is read from then
    // on.
    headerFollows = inPairs && !headerFollows;
    damaged = block.kind > GriplineBlock::allChannels || !DecodeGriplineBlock(bits, block) ||
              block.start >= vertexCount;
    return damaged ? nullptr : &block;
}

// This uses up the stream, so reading the blocks afterwards takes a new GriplinePayload.
bool GriplinePayload::IsSound() {
    while (Next()) continue;
    return !damaged;
}
