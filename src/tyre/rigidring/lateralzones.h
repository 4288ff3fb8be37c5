// Across its width the realtime tyre has nine zones: a sidewall, seven strips of tread, the other sidewall.
// Each is a column of five temperatures at every angle, from the carcass (0) to the surface (4).
#pragma once

#include <array>

#include "tyre/quasistatic/construction.h"

class QuasiStaticTireModel;
struct RigidRingRealtimeParameters;

constexpr size_t ringAngles = 72, treadStrips = 7, lateralZones = treadStrips + 2;

// The mean of the construction over a zone.
struct ZoneSource {
    double carcassThickness = 0, treadDepth = 0;  // m
    TireMaterial carcass, tread;
    std::array<double, 3> carcassConductivity{};  // W/(m K): across, through, around
    double innerWidth = 0, outerWidth = 0;        // m
    // The zone's middle lies between this node and the next.
    size_t node = 0;
    double fraction = 0;
    ProfilePosition inner, outer;
};
using ZoneSources = std::array<ZoneSource, lateralZones>;

// The construction must have at least two nodes.
ZoneSources BuildLateralZones(const QuasiStaticTireModel& construction);

// The rate rAB, in 1/s, is how fast layer A's temperature goes towards layer B's. Only r10 and r01 are the
// other way round: r10 is layer 0's rate towards layer 1. `ThermalColumn::SetRemainingDepth` makes rates of
// the values that begin with q, as those depend on the depth of tread that is left.
struct LateralZone {
    static constexpr double fastestRate = 23.4375;  // 1/s: an eighth of a difference in each thermal step

    double innerArea = 0, area = 0;                                   // m2 of one column
    double wearableDepth = 0;                                         // m
    double carcassMass = 0;                                           // kg
    double carcassWarming = 0, underWarming = 0, surfaceWarming = 0;  // K/J of layers 0, 3 and 4
    double r10 = 0, q01 = 0, q12 = 0, q21 = 0, q23 = 0, r32 = 0, r34 = 0, r43 = 0;
    double rateAround = 0, rateToPrevious = 0, rateToNext = 0;  // of the carcass
};
using LateralZones = std::array<LateralZone, lateralZones>;

LateralZones DeriveLateralZones(const ZoneSources& sources, const RigidRingRealtimeParameters& parameters);

struct ThermalColumn {
    std::array<double, 5> temperatures{};  // K
    double pendingTime = 0;                // s that its next thermal step has to cover
    double remainingDepth = 0;             // m of tread
    double inverseDepth = 0;
    double r01 = 0, r12 = 0, r21 = 0, r23 = 0;

    double& Carcass() { return temperatures[0]; }
    double& Surface() { return temperatures[4]; }
    double Surface() const { return temperatures[4]; }

    void SetRemainingDepth(double depth, const LateralZone& zone) {
        remainingDepth = depth;
        const double r = inverseDepth = 1 / (depth + tyre_physics::tiny);
        r01 = std::min(zone.q01 * r, LateralZone::fastestRate);
        r12 = std::min(zone.q12 * r * r, LateralZone::fastestRate);
        r21 = std::min(zone.q21 * r * r, LateralZone::fastestRate);
        r23 = std::min(zone.q23 * r, LateralZone::fastestRate);
    }
    void Conduct(double time, const LateralZone& zone) {  // between its layers
        auto& [t0, t1, t2, t3, t4] = temperatures;
        const double d01 = (t1 - t0) * time, d12 = (t2 - t1) * time, d23 = (t3 - t2) * time,
                     d34 = (t4 - t3) * time;
        t0 += zone.r10 * d01;
        t1 += r12 * d12 - r01 * d01;
        t2 += r23 * d23 - r21 * d12;
        t3 += zone.r34 * d34 - zone.r32 * d23;
        t4 -= zone.r43 * d34;
    }
};
