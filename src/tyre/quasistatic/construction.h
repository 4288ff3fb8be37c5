// What a tyre is made of: the nodes of its cross-section, from one bead over the tread to the other, with
// their rubber and plies. x runs along the axle; the profile lies below the axle, at negative y.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "tyre/quasistatic/breakpointtable.h"

namespace tyre_physics {
constexpr double gasConstant = 8.31447215;  // J/(mol K)
constexpr double airPressure = 101325;      // Pa
constexpr double airTemperature = 298.15;   // K
constexpr double tiny = FLT_MIN;            // added to what must not be 0
}  // namespace tyre_physics

struct TireMaterial {
    double density = 0;        // kg/m3
    double youngsModulus = 0;  // Pa
    double poissonsRatio = 0;
    double specificHeat = 0;  // J/(kg K)
    double conductivity = 0;  // W/(m K)
};

struct MaterialTable {
    BreakpointTable temperatures;  // K
    std::vector<TireMaterial> rows;

    void Append(double temperature, const TireMaterial& row);
    TireMaterial Evaluate(double temperature) const;  // all 0 without rows
};

struct TirePly {
    enum Flag : uint8_t { towardsPrevious = 1, towardsNext = 2 };

    double angle = 0;      // rad, from the circumference towards the next node
    double thickness = 0;  // m
    uint8_t flags = towardsPrevious | towardsNext;
    MaterialTable material;

    void TurnRound();  // for when the order of the nodes is reversed
};

// The cords between a point and one of its eight neighbours in the layer. Direction 0 leads to the next
// section, 2 to the next node, 4 to the previous section, 6 to the previous node; the odd ones lie between.
struct CordSpring {
    static constexpr size_t directions = 8;
    static constexpr int sectionStep[directions] = {1, 1, 0, -1, -1, -1, 0, 1};
    static constexpr int nodeStep[directions] = {0, 1, 1, 1, 0, -1, -1, -1};

    double restLength = 0;  // m
    double stiffness = 0;   // N/m
    double damping = 0;     // N s/m
    double volume = 0;      // m3 of ply
    double warmVolume = 0;  // m3 of ply at the carcass temperature
};

struct ProfilePosition {
    double x = 0, y = 0;  // m

    ProfilePosition Towards(const ProfilePosition& other, double t) const {
        return {x + (other.x - x) * t, y + (other.y - y) * t};
    }
};

struct TireNode {
    ProfilePosition outer;
    double thickness = 0;  // m
    MaterialTable bulkMaterial, treadMaterial;
    std::array<double, 3> conductivityFactors{1, 1, 1};  // of the carcass: across, through, around
    double treadDepth = 0;                               // m
    double ringShare = 0;     // the share of the node's mass that belongs to the rigid ring
    double rimStiffness = 0;  // N/m with which the rim holds the node at its place of rest
    std::vector<TirePly> plies;

    // --- found by the analysis ---
    ProfilePosition inner;
    std::array<CordSpring, CordSpring::directions> cords;
    double plyMass = 0;           // kg in each section
    double contactStiffness = 0;  // N/m
    struct Contact {
        double camber = 0, inclination = 0;  // rad
        double deflection = 0, load = 0;     // m, N
    };
    std::array<Contact, 15> contacts;  // in the sections around the lowest one

    ProfilePosition Through(double t) const { return inner.Towards(outer, t); }
};

// Where the angle `reference` lies between `start` (0) and `angle` (1); -1 when it does not lie between them.
double AngleCrossingFraction(double angle, double start, double reference);
double WrapAngle(double angle);  // into [-pi, pi)
