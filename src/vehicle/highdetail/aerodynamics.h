// The air on the full model's car: its wings, fenders, body and diffuser, and what crashes do to them.
//
// Each part sees the air at its own place: the car's motion there, less the air's own speed, which the wind
// and the wake of other cars make. Behind another car a part's lift loses more of its speed than its drag.
#pragma once

#include <functional>

#include "vehicle/highdetail/aeroelement.h"

class GarageSetup;
class VehicleDefinition;
class pmModelBody;

class CarAerodynamics {
  public:
    struct Wing {
        bool present = false;
        AeroBody body;
        AeroYawCurve yaw;
        Vec3d centre;
        double draftLiftMult = 0;
        // Coefficients by the wing's setting. Damage raises their constant terms.
        Quadratic lift{}, drag{};
        double baseLift = 0, baseDrag = 0;  // the constant terms of an undamaged wing
        double setting = 0, currentLift = 0, currentDrag = 0;
        // The driver's flap: 0 closed, 1 open. When it is open, the first value of `flapLift` and `flapDrag`
        // is added to the coefficient, and the second scales it.
        double flap = 0;
        std::array<double, 2> flapLift{}, flapDrag{};
        double openLiftOffset = 0, openDragOffset = 0;
        double flapMinThrottle = 0, flapMaxBrake = 0;
        double flapOpenRate = 0, flapCloseRate = 0;  // 1/s
        bool flapRequested = false, flapButton = false;

        void Setup(const WingDefinition& definition, const Vec3d& place);
        void ApplySetting(double value);
        double Lift() const;
        double Drag() const;
        void Damage(double amount);
        void Repair();
    };
    Wing frontWing, rearWing;
    std::array<AeroElement, 2> fenders;  // left, right
    double frontWingHeight = 0;          // m above the ground; the car measures it before each `AddForces`
    double highestFrontWing = 0;         // m: above this the ground makes no difference

    // Turns a point that the definition gives from the middle of an axle into one of the chassis frame.
    using AxlePoint = std::function<Vec3d(const Vec3d& point, bool front)>;
    void Setup(const GarageSetup& setup, const VehicleDefinition& definition, const AxlePoint& find);
    void SetRadiator(double value);
    double GetRadiator() const { return radiator; }

    // What the forces depend on besides the chassis. Chassis frame unless a comment says otherwise.
    struct Surroundings {
        Vec3d windFront, windRear;             // the air's own speed at both ends of the car, m/s, world
        std::array<double, 4> floorHeights{};  // m above the ground, of the floor's corners
        bool frontWingOff = false, rearWingOff = false;
        Vec3d centreOfMass;
        double frontAxle = 0, rearAxle = 0;  // z
    };
    void AddForces(pmModelBody& chassis, const Surroundings& around);
    // The air's own speed at the chassis' origin, as the last `AddForces` found it.
    const Vec3d& GetWind() const { return airFlow.base; }
    double FindRamSpeed(const pmModelBody& chassis, const Vec3d& opening, double draftMult) const;

    struct Readout {
        double frontWingHeight = 0, frontRideHeight = 0, rearRideHeight = 0;
        double drag = 0, frontDownforce = 0, rearDownforce = 0;
    };
    double GetMean(double Readout::*value) const;  // of the last 8 calls of `AddForces`

    // --- damage -----------------------------------------------------------------------------------
    void DamageFront(double amount);
    void DamageMiddle(double amount);
    void DamageRear(double amount);
    void Repair();  // the wings are as new, the rest is only straightened
    double GetRepairableDamage() const;
    // The coefficients that damage changes, as they travel to other players.
    using DamagedTerms = std::array<double, 7>;
    DamagedTerms GetDamagedTerms() const;
    void SetDamagedTerms(const DamagedTerms& terms);

  private:
    struct Body {
        AeroBody surface;
        Vec3d centre;
        double drag = 0, lift = 0, undamagedDrag = 0, undamagedLift = 0;  // without the radiator
        double dragPerHeight = 0, dragPerDifference = 0, maxHeight = 0;
        double radiatorDrag = 0, radiatorLift = 0;
        double currentDrag = 0;
        double draftBalance = 0, draftLiftMult = 0;
    } body;
    struct Diffuser {
        DiffuserDefinition definition;  // its constant term grows with damage
        AeroYawCurve yaw;
        Vec3d centre;
        double undamagedBase = 0;
        // The lift coefficient at these heights of the floor, negative for downforce.
        double Lift(double front, double rear, double mean) const;
        double LimitFront(double height) const;
        double LimitRear(double height) const { return std::min(height, definition.secondLimit); }
        void Damage(double amount);
    } diffuser;
    // The air's own speed along the car in the chassis frame, as wind and other cars make it.
    struct AirFlow {
        Vec3d base, slope;
        Vec3d At(double z) const { return base + slope * z; }
    } airFlow;
    std::array<double, 3> frontWingGroundEffect{};  // factors of the height's root, the height and its square
    double radiator = 0;
    std::array<Readout, 8> readouts;
    size_t nextReadout = 0;

    struct AirAt;
    AirAt FindAir(const pmModelBody& chassis, const Vec3d& place, const Vec3d& velocity,
                  double draftLiftMult) const;
    AirAt FindAir(const pmModelBody& chassis, const Vec3d& place, double draftLiftMult) const;
    void FindAirFlow(const pmModelBody& chassis, const Surroundings& around);
    void AddWingForce(pmModelBody& chassis, Wing& wing, double groundEffect) const;
    void AddFenderForce(pmModelBody& chassis, const AeroElement& fender) const;
    void AddDiffuserForce(pmModelBody& chassis, const Surroundings& around, double front, double rear,
                          const Vec3d& air) const;
    void TakeReadout(const pmModelBody& chassis, const Surroundings& around, const Vec3d& force,
                     const Vec3d& torque, double front, double rear);
    void DamageBody(double amount);
};
