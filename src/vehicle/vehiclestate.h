// A loaded vehicle: how it moves, what its engine, tyres and fuel are at, and what the simplified motion
// needs of its vehicle file. Unloading gives everything here its first value back.
//
// Vectors are in the world or, where the name or a comment says so, in the vehicle's own axes. SI units.
#pragma once

#include <array>
#include <cfloat>
#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/vector.h"
#include "vehicle/enginetorquetable.h"
#include "vehicle/performancetables.h"
#include "vehicle/vehiclewheelstate.h"
#include "vehicledata/definition/damagedefinition.h"
#include "vehicledata/definition/enginedefinition.h"

struct DraftingParams;
struct PluginRecord;
struct Waypoint;

struct VehicleState {
    // --- steps ------------------------------------------------------------------------------------
    int32_t passesPerTick = 1;  // of the simplified motion, in 0.02 s
    float rotationThresholdSq = 0;
    float passTime = 0.02f, passTimeExtra = 0.01f, currentPassTime = 0.02f;  // s; with one pass more
    double lastStepTime = 0;                                                 // s
    uint8_t stepCounter = 0;
    bool activeThisTick = false;  // took part in the last step
    bool settling = true;         // has not moved since it was loaded

    // --- motion -----------------------------------------------------------------------------------
    Vec3 velocity, localVelocity;
    Vec3 angularVelocity;  // vehicle's axes
    Vec3 acceleration, localAcceleration;
    float dryMass = 0, mass = 0, inverseMass = 0;  // without fuel, with it
    Vec3 inertia;                                  // about the vehicle's axes
    Vec3 torqueStabilisation;

    // --- controls ---------------------------------------------------------------------------------
    float throttle = 0, steering = 0, brake = 0;
    float throttleEcho = 0;  // as the last step used it
    bool brakeActive = false;
    bool headlightsOn = false;

    std::array<VehicleWheelState, 4> wheels;  // front left, front right, rear left, rear right
    float speedSensitivity = 1e9f;            // of the tyres, m/s
    float steeringLock = 0;                   // rad of the front wheels

    // --- engine -----------------------------------------------------------------------------------
    float engineSpeed = 0;                                 // rad/s, 0: stopped
    float idleSpeed = 0, revLimit = 0, engineCeiling = 0;  // rad/s
    struct {
        float lower = 0, upper = 0;  // rad/s: from the first one on the throttle closes, to 0 at the second
        float hardTime = 0, timer = 0;  // s
    } limiter;
    EngineTorqueCurve engineCurve;
    std::unique_ptr<EngineTorqueTable> engineTable;  // none: the curve serves
    float clutchFriction = 0;                        // N m
    EngineTorqueCurve::Sample engineTorque;          // at the engine's speed
    float rotatingInertia = 0;                       // kg m2, of engine and clutch
    int32_t boostChoices = 0, boostLevel = -1;       // -1: none
    std::array<float, 3> boostEffects{};             // speed, fuel, wear
    float boostTorque = 0, boostPower = 0;
    float ramDraftScale = 0, ramAirSpeed = 0;  // -, m/s
    std::array<float, 3> starterTiming{};
    float starterTimer = 0;     // s until the engine runs
    float starterOverride = 0;  // s, for a physics model; 0: none
    float lastBackfire = 0;     // simulation time, s
    bool hasPitLimiter = false;

    // --- drivetrain -------------------------------------------------------------------------------
    enum DriveLayout : int32_t { rearDrive = 0, fourWheelDrive = 1, frontDrive = 2 };
    int32_t driveLayout = rearDrive;
    float drivenWheelSpeed = 0;                                // rad/s
    int32_t gear = 0, pendingGear = -2;                        // -1 reverse, 0 neutral
    int32_t requestedGear = 0;                                 // while a shift runs
    float shiftTimer = 0, upshiftTime = 0, downshiftTime = 0;  // s
    bool shiftingUp = false, gearboxStuck = false;
    std::vector<float> gearRatios;  // reverse first
    float finalDrive = 0;
    bool launching = false;
    float clutchEngagement = 1, clutchRate = 0, launchSpeed = 0;  // 1: closed; 1/s; rad/s

    // --- fuel -------------------------------------------------------------------------------------
    float fuel = 0, fuelCapacity = 0;                // l
    float fuelConsumption = 0, fuelMassPerUnit = 0;  // per J of work; kg/l
    float fuelEstimate = 0;

    // --- aerodynamics -----------------------------------------------------------------------------
    float drag = 0, baseDrag = 0;  // N s2/m2, with and without damage
    float downforce = 0, fullDownforce = 0, winglessDownforce = 0;
    const DraftingParams* draftingParams = nullptr;

    // --- damage and wear --------------------------------------------------------------------------
    DamageDefinition damage;
    enum DamageState : int32_t { undamaged = 0, aeroDamage = 1, majorDamage = 2 };
    int32_t damageState = undamaged;
    // Running time that is left, in s; the largest number: for ever.
    enum Failure { engineFailure, brakeFailure, gearboxFailure, suspensionFailure, failureCount };
    std::array<float, failureCount> failureTimers{FLT_MAX, FLT_MAX, FLT_MAX, FLT_MAX};
    std::array<float, 3> engineFailureEffects{};  // 0 to 1
    struct Brake {
        float bias = 0, torque = 0, friction = 0;  // N m at full pedal, N m without
        float heating = 0, coolingBase = 0, coolingSpeed = 0;
    } frontBrake, rearBrake;
    float tablesTime = 0;  // s, when wear last changed the performance tables
    PerformanceTables performance;
    // `AITableParams` and `AIPerfUsage`.
    std::array<float, 2> tableRange{40000, 20};  // N of load, m of radius
    std::array<float, 3> tableUsage{0.98f, 0.9725f, 0.97f};

    // --- place on the track -----------------------------------------------------------------------
    const Waypoint* nearestWaypoint = nullptr;
    Vec3 nearestWaypointPosition;  // where the vehicle was when it was found
    Vec3 lastPlacedPosition;
    bool inPitLane = false;
    int32_t pitPhase = 0;
    float flipTimer = 0, flipDirection = 0;   // s; -1, 0 or 1: the side to which it is set upright
    float offTrackTimer = 0, stuckTimer = 0;  // s
    Vec3 stuckPosition;
    float pushTimer = 0, pushLevel = 0;  // marshals push while the timer is below 0; `MarshalPushForce`
    float assistLevel = 0;               // holds the car back above 0, helps it below
    float assistScale = 1;

    std::vector<PluginRecord*> plugins;  // that the vehicle file asks for, at most 10
    int32_t collisionBodyChecksum = 0, rules = 0;
};
