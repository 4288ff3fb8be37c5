// A loaded vehicle: how it moves, what its engine, tyres and fuel are at, and what the simplified motion
// needs of its vehicle file. Unloading gives everything here its first value back.
//
// Vectors are in the world or, where the name or a comment says so, in the vehicle's own axes, whose origin
// is the centre of mass. SI units. A wheel that rolls forward has a negative spin.
#pragma once

#include <array>
#include <cfloat>
#include <cstdint>
#include <vector>

#include "foundation/vector.h"
#include "vehicle/performancetables.h"
#include "vehicle/simplified/simplifiedchassis.h"
#include "vehicle/simplified/simplifieddrive.h"
#include "vehicle/vehiclewheelstate.h"
#include "vehicledata/definition/damagedefinition.h"

class TireBrand;
struct PluginRecord;
struct Waypoint;

struct VehicleSteps {
    static constexpr float tickLength = 0.02f;  // s, of the simplified motion and the collision pass

    int32_t passesPerTick = 1;
    float rotationThresholdSq = 0;  // (rad/s)2: a vehicle that turns faster gets one pass more
    // In s; `passTimeExtra` is for steps with one pass more.
    float passTime = 0.02f, passTimeExtra = 0.01f, currentPassTime = 0.02f;
    double lastStepTime = 0;  // s
    uint8_t stepCounter = 0;
    bool activeThisTick = false;                     // took part in the last step
    bool remoteCollides = true, remoteShown = true;  // set by the network in each step
    bool settling = true;                            // has not moved since it was placed
};

struct VehicleMotion {
    Vec3 velocity, localVelocity;
    Vec3 angularVelocity;  // vehicle's axes
    Vec3 acceleration, localAcceleration;
    float dryMass = 0, mass = 0, inverseMass = 0;  // kg without fuel, kg with fuel
    Vec3 inertia, inverseInertia;                  // about the vehicle's axes
    Vec3 torqueStabilisation;                      // factors of the torque about each axis
    Vec3 passForce, passTorque;                    // of the last simplified pass, vehicle's axes

    float GetSpeed() const { return velocity.Length(); }
    float GetForwardSpeed() const { return -localVelocity.z; }
    // Point and velocity are in the vehicle's axes.
    Vec3 GetPointVelocity(const Vec3& point) const { return localVelocity + Cross(angularVelocity, point); }
    // The mass (kg) that an impulse at the point, along the unit axis, has to move.
    float GetInverseEffectiveMass(const Vec3& point, const Vec3& axis) const;
};

struct VehicleInputs {
    static constexpr float brakeLightPedal = 0.025f;

    float throttle = 0, steering = 0, brake = 0;  // 0 to 1; steering from -1 left to 1 right
    float throttleEcho = 0;                       // throttle as asked for, before limiters and aids
    float tractionCut = 0;                        // throttle that an AI driver holds back for grip
    float steeringLock = 0;                       // rad of the front wheels at full steering
    bool brakeActive = false;
    bool headlightsOn = false;
    bool frontFlapOpen = false, rearFlapOpen = false;
    // 0: none. In a network game a level holds the car back. Offline it does so above 128 / 255, and helps
    // the car below that.
    float assistLevel = 0;

    void SetSteering(float value) { steering = value; }
    void SetThrottle(float value) { throttle = value; }
    void SetBrake(float value) { brake = value; }
    void UpdateBrakeLight() { brakeActive = brake > brakeLightPedal; }
};

struct VehicleFuel {
    static constexpr float emptyTankMass = 0.5f;  // kg

    float fuel = 0, fuelCapacity = 0;  // l
    float fuelConsumption = 0;         // l for each radian of the engine at full throttle
    float fuelMassPerUnit = 0;         // kg/l
    float fuelEstimate = 0;            // `FuelEstimate` of the vehicle file
};

struct VehicleCondition {
    DamageDefinition damage;
    enum DamageState : int32_t { undamaged = 0, aeroDamage = 1, majorDamage = 2 };
    int32_t damageState = undamaged;
    enum Failure { engineFailure, brakeFailure, gearboxFailure, suspensionFailure, failureCount };
    // The running time in s until each part fails: FLT_MAX for never, below 0 when it has failed.
    std::array<float, failureCount> failureTimers{FLT_MAX, FLT_MAX, FLT_MAX, FLT_MAX};
    // White smoke, black smoke, flames, up to 1. Below 0: what the engine will show when it fails altogether.
    std::array<float, 3> engineFailureEffects{};
    float tablesTime = -FLT_MAX;  // s, when wear last changed the performance tables
    struct {
        double time = 0;      // s
        Vec3 point, impulse;  // vehicle's axes; N s
    } lastImpact;

    bool HasMechanicalFailure() const { return engineFailureEffects != std::array<float, 3>{}; }
};

struct VehicleWhereabouts {
    // The waypoint that was nearest when a step last asked. It is searched again when a step asks after the
    // vehicle has moved; frames only read it.
    mutable const Waypoint* nearestWaypoint = nullptr;
    mutable Vec3 nearestWaypointPosition;  // where the vehicle was when the waypoint was found
    Vec3 lastPlacedPosition;
    // s: around this time, which only tests set, a remote vehicle is kept within the track's width.
    float widthClampTime = -10;
    float rideHeight = 0;  // m of the centre of mass above the ground, as last asked for

    float flipTimer = 0, flipDirection = 0;   // s; -1, 0 or 1: the side to which it is set upright
    float offTrackTimer = 0, stuckTimer = 0;  // s
    Vec3 stuckPosition;
    float pushTimer = 0, pushLevel = 0;  // marshals push while the timer is below 0; `MarshalPushForce`
};

// Where things are on the vehicle, in its own axes.
struct VehicleShape {
    struct {
        float front = 0, rear = 0, left = 0, right = 0;  // m; the sides three quarters of the real ones
    } extents;
    float centreHeight = 0;  // m of the centre of mass above the ground, at rest
    Vec3 nose;               // on the ground below the body's front
    Vec3 referenceCentre;    // between the wheels, and a little behind
    Vec3 exhaustPosition, engineSoundPosition;
    std::array<Vec3, 12> undertray;
};

struct VehicleState : VehicleSteps,
                      VehicleMotion,
                      VehicleInputs,
                      VehicleFuel,
                      SimplifiedEngine,
                      SimplifiedGearbox,
                      SimplifiedAero,
                      SimplifiedAxles,
                      VehicleCondition,
                      VehicleWhereabouts,
                      VehicleShape {
    std::array<VehicleWheelState, 4> wheels;  // front left, front right, rear left, rear right
    const TireBrand* tireBrand = nullptr;
    int32_t compound = 0;           // the one fitted most recently; each wheel knows its own
    float speedSensitivity = 1e9f;  // m/s at which the tyres have lost half their grip

    PerformanceTables performance;
    // From `AITableParams` and `AIPerfUsage` of the vehicle file.
    std::array<float, 2> tableRange{40000, 20};              // N of load, m of radius
    std::array<float, 3> tableUsage{0.98f, 0.9725f, 0.97f};  // used shares of brakes and grip

    std::vector<PluginRecord*> plugins;  // those that the vehicle file asks for, at most 10
    int32_t collisionBodyChecksum = 0, rules = 0;
};
