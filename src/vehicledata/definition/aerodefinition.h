// The aerodynamic sections of a vehicle file. Names are the keys of the file; angles in radians. x is to the
// car's left, y up, z back: a force coefficient times the square of the speed is a force in newtons.
#pragma once

#include <array>
#include <cfloat>
#include <string>

#include "foundation/vector.h"

class KeywordFile;
struct GarageParameter;

// How much of its lift a part keeps in a slide.
struct PeakYaw {
    double sideways = 0;           // share that is lost at a right angle
    double angle = 0, factor = 1;  // where the lift peaks, and by how much
};

// Forces of a part by the direction in which it moves, and their change with the car's rake.
struct AeroSurface {
    enum Direction { Left, Right, Up, Down, Aft, Fore, directionCount };

    std::array<double, 3> NegRakeDrag{}, PosRakeDrag{}, NegRakeLift{}, PosRakeLift{};
    std::array<Vec3d, directionCount> directions;
    Vec3d Rot;  // drag of turning about each axis

    bool HasRakeCoefficients() const;
    // The keys of a part all begin with its prefix ("FW", "RW", "Body").
    void Read(KeywordFile& file, const std::string& prefix);
};

struct AeroForces {
    float lift = 0, side = 0, vertical = 0, drag = 0;
};

// A coefficient that grows with a setting: c0 + c1 s + c2 s^2.
using Quadratic = std::array<double, 3>;
inline double Evaluate(const Quadratic& c, double s) { return (c[2] * s + c[1]) * s + c[0]; }

struct WingDefinition {
    bool present = false;
    std::array<double, 2> FlapLift{0, 1}, FlapDrag{0, 1}, FlapRules{-double(FLT_MAX), double(FLT_MAX)};
    std::array<double, 4> FlapTimes{};
    Quadratic drag{}, lift{};
    double draftLiftMult = 1;
    PeakYaw yaw;
    AeroSurface surface;
    Vec3d centre;
    // The lift by the height above the road, which only a front wing has.
    double FWMaxHeight = 0;
    std::array<double, 3> FWLiftHeight{};  // factors of the height's root, the height and its square

    AeroForces FrontWingForces(double heightOffset, double setting) const;
    AeroForces RearWingForces(double setting) const;
};

struct FenderDefinition {
    bool present = false;
    Quadratic drag{}, lift{};
    double FenderDraftLiftMult = 1;
    PeakYaw yaw;
    Vec3d FenderCenter;

    AeroForces Forces(double setting) const;  // drag and lift
};

struct BodyAeroDefinition {
    double BodyDragBase = 0, BodyDragHeightAvg = 0, BodyDragHeightDiff = 0, BodyMaxHeight = 0;
    double DraftBalanceMult = 1, BodyDraftLiftMult = 1;
    Vec3d BodyCenter;
    AeroSurface surface;
    double RadiatorDrag = 0, RadiatorLift = 0, RadiatorDraftFract = 0.5;
    double BrakeDuctDrag = 0, BrakeDuctLift = 0;

    AeroForces BodyForces(double brakeDuct, double radiator, double rideHeight1, double rideHeight2) const;
};

// How the car disturbs the air behind it. What the file leaves out has the mod's value.
struct DraftingDefinition {
    static constexpr double notGiven = -5e50;
    double BaseDropoff = notGiven, LeadingExponent = notGiven, FollowingExponent = notGiven,
           VehicleWidth = notGiven, SideEffect = notGiven, SideLeadingExponent = notGiven,
           SideFollowingExponent = notGiven;
};

struct DiffuserDefinition {
    bool present = false;
    std::array<double, 4> base{};  // constant; factors of the rear height's root, itself and its square
    // Factors of the front height's root, itself and its square; then the height in m above which the lift no
    // longer changes.
    std::array<double, 4> frontHeight{};
    std::array<double, 3> DiffuserRake{};  // best rake; factors of the distance from it and its square
    double firstLimit = 0, secondLimit = DBL_MAX, rakeLimit = DBL_MAX;
    std::array<double, 2> DiffuserStall{};
    double DiffuserDraftLiftMult = 1;
    std::array<double, 2> DiffuserOffsetZ{};
    PeakYaw yaw;
    Vec3d DiffuserCenter;

    double DiffuserDownforce(double frontHeight, double rearHeight) const;
};
