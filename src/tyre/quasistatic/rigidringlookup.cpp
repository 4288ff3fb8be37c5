/*
 * Sizes, checksums and blends a table of blocks laid over a grid of pressure, temperature and
 * squared rotation. Rotation runs fastest in the block order, then temperature, then pressure;
 * GetGridPoint takes an index apart that way and VisitCorners puts one together, so the two must
 * change as a pair. The interpolations add up the blocks VisitCorners names, by weight: the header
 * from `data`, the rest from `realtimeBlocks`, which must be filled first.
 */
#include "tyre/quasistatic/rigidringlookup.h"

#include <bit>

bool RigidRingLookup::AllocateData() {
    constexpr double mostValues = 1 << 24;
    // Cleared first, so a refused grid leaves no data and a granted one is zero throughout. The
    // size is worked out in doubles, as a product of size_t could wrap round and look small.
    data.clear();
    if (double(GaugePressure.Count()) * double(CarcassTemperature.Count()) * double(RotationSquared.Count()) *
            double(BlockSize()) >
        mostValues)
        return false;
    data.resize(GridPointCount() * BlockSize());
    return true;
}

int32_t RigidRingLookup::Checksum() const {
    constexpr uint32_t weightStep = 13, weightLimit = 32768;
    // The weight changes from word to word, so swapped words show up. It must not become 0, which
    // would hide a word: 32760 + 13 wraps to 5 and is lifted to 18.
    uint32_t sum = 0, weight = 15249;
    for (const double value : data)
        for (int shift = 0; shift < 64; shift += 16) {
            sum += uint16_t(std::bit_cast<uint64_t>(value) >> shift) * weight;
            weight = (weight + weightStep) % weightLimit;
            if (weight < weightStep) weight += weightStep;
        }
    return int32_t(sum);
}

RigidRingLookup::State RigidRingLookup::GetGridPoint(size_t index) const {
    // With 3 temperatures and 4 rotations, index 17 is rotation 1, temperature 1 and pressure 1.
    // An empty axis would mean dividing by zero.
    const size_t temperatures = CarcassTemperature.Count(), rotations = RotationSquared.Count();
    return {GaugePressure[index / rotations / temperatures],
            CarcassTemperature[index / rotations % temperatures], RotationSquared[index % rotations]};
}

// Calls visit(block index, weight) for the grid points around the state that have a share in it.
template <class Visit>
void RigidRingLookup::VisitCorners(const State& state, Visit visit) const {
    // A negative index means there is no upper neighbour to visit. The weights of the three axes
    // multiply: fractions 0.25, 0.5 and 0 give the lowest corner 0.75 * 0.5 * 1 = 0.375.
    const auto along = [](const BreakpointTable::Place& place, auto next) {
        next(place.Lower(), 1 - place.fraction);
        if (place.index >= 0) next(place.Upper(), place.fraction);
    };
    const BreakpointTable::Place pressure = GaugePressure.Find(state.gaugePressure),
                                 temperature = CarcassTemperature.Find(state.carcassTemperature),
                                 rotation = RotationSquared.Find(state.rotationSquared);
    along(pressure, [&](size_t p, double pWeight) {
        along(temperature, [&](size_t t, double tWeight) {
            along(rotation, [&](size_t r, double rWeight) {
                visit((p * CarcassTemperature.Count() + t) * RotationSquared.Count() + r,
                      pWeight * tWeight * rWeight);
            });
        });
    });
}

std::array<double, RigidRingLookup::headerSize> RigidRingLookup::InterpolateHeader(const State& state) const {
    std::array<double, headerSize> header{};
    // Without data there are no blocks to point into, so the answer is zeros.
    if (data.empty()) return header;
    VisitCorners(state, [&](size_t block, double weight) {
        for (size_t i = 0; i < headerSize; ++i) header[i] += Block(block)[i] * weight;
    });
    return header;
}

void RigidRingLookup::Interpolate(RealtimeBlock& out, const State& state) const {
    // Summed apart and stored at the end, so `out` may itself be one of the blocks being read.
    RealtimeBlock sum{};
    VisitCorners(state, [&](size_t index, double weight) {
        const RealtimeBlock& block = realtimeBlocks[index];
        for (size_t i = 0; i < sum.size(); ++i) sum[i] += block[i] * float(weight);
    });
    out = sum;
}

float RigidRingLookup::InterpolateVolume(const State& state) const {
    float volume = 0;
    VisitCorners(state, [&](size_t block, double weight) {
        volume += realtimeBlocks[block][cavityVolume] * float(weight);
    });
    return volume;
}
