// What the analysis finds for a tyre, over a grid of pressures, temperatures and speeds of rotation: its
// shape, the volume of its cavity, and the stiffness between rim and ring.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "foundation/vector.h"
#include "tyre/quasistatic/breakpointtable.h"

struct RigidRingLookup {
    // A grid point's block holds a header, then the values of each node.
    static constexpr size_t headerSize = 24, nodeSize = 40;
    enum HeaderValue {
        totalInertia = 0,  // three values
        ringCentreX = 3,
        ringRotationX = 4,
        ringInertia = 5,  // three values
        cavityVolume = 8,
        stiffness = 12,  // twelve values: see RingStiffness
    };
    enum NodeValue { surfaceX, surfaceY, normalX, normalY };
    static constexpr size_t NodeStart(size_t node) { return headerSize + node * nodeSize; }

    // The realtime tyre keeps blocks of the same layout, but always with this number of nodes across its
    // tread.
    static constexpr size_t realtimeNodes = 7;
    using RealtimeBlock = std::array<float, headerSize + realtimeNodes * nodeSize>;

    struct State {
        double gaugePressure, carcassTemperature, rotationSquared;
    };

    double TotalMass = 0, RingMass = 0;               // kg
    Vec3d TotalInertiaStandard, RingInertiaStandard;  // kg m2
    BreakpointTable GaugePressure;                    // Pa
    BreakpointTable CarcassTemperature;               // K
    BreakpointTable RotationSquared;                  // (rad/s)2
    uint32_t NumNodes = 0;
    // Only kept so that they are written back to the file.
    double VolumeLoad = 0, LoadCamber = 0, LoadInclination = 0, LoadDeflection = 0;

    std::vector<double> data;                   // from an analysis or a file; empty when there is none
    std::vector<RealtimeBlock> realtimeBlocks;  // filled for a realtime tyre alone

    void Reset() { *this = RigidRingLookup(); }
    bool AllocateData();  // fills it with zeros; false, and no data, for a grid of absurd size
    int32_t Checksum() const;

    size_t GridPointCount() const {
        return GaugePressure.Count() * CarcassTemperature.Count() * RotationSquared.Count();
    }
    State GetGridPoint(size_t index) const;
    size_t BlockSize() const { return NodeStart(NumNodes); }
    std::span<double> Block(size_t index) { return {data.data() + index * BlockSize(), BlockSize()}; }
    std::span<const double> Block(size_t index) const {
        return {data.data() + index * BlockSize(), BlockSize()};
    }

    std::array<double, headerSize> InterpolateHeader(const State& state) const;  // of `data`, or all 0
    void Interpolate(RealtimeBlock& out, const State& state) const;
    float InterpolateVolume(const State& state) const;  // m3

  private:
    template <class Visit>
    void VisitCorners(const State& state, Visit visit) const;
};

// The forces and torques that answer a shift and a turn of the ring against the rim, in the wheel's frame.
// Across the axle a tyre is the same in every direction, so the values for y serve for z too.
struct RingStiffness {
    float forceXByX, forceXByTurnX;
    float forceYByY, forceYByZ, forceYByTurnY, forceYByTurnZ;
    float torqueXByX, torqueXByTurnX;
    float torqueYByY, torqueYByZ, torqueYByTurnY, torqueYByTurnZ;

    static RingStiffness Of(const RigidRingLookup::RealtimeBlock& block) {
        const float* const k = &block[RigidRingLookup::stiffness];
        return {k[0], k[1], k[2], k[3], k[4], k[5], k[6], k[7], k[8], k[9], k[10], k[11]};
    }
};
