// One wheel of a vehicle as the rest of the game sees it, with what the simplified motion needs of its
// suspension and tyre. Loading fills it; a physics model overwrites what it knows better after every step.
#pragma once

#include <array>
#include <cfloat>

#include "foundation/vector.h"
#include "tyre/tirebrand.h"
#include "vehicle/loadsensitivity.h"

struct TerrainMaterial;
struct WheelPose;

struct VehicleWheelState {
    // --- motion; the vehicle's axes unless a comment says otherwise -------------------------------
    Vec3 worldPosition;                                       // of the hanging wheel's centre, in the world
    Vec3 wheelPosition;                                       // of the wheel's centre
    Vec3 velocity;                                            // of the wheel's centre, m/s
    float steerAngle = 0, staticSteer = 0, staticCamber = 0;  // rad; steerAngle includes staticSteer, the toe
    float steerCos = 1, steerSin = 0;
    float steeringAxisOffset = 0;            // m from the wheel to the steering axis
    float spinSpeed = 0, spinAngle = 0;      // rad/s, rad
    float inertia = 0;                       // kg m2, of the wheel alone; twice the real one, for long passes
    float effectiveInertia = 0;              // with its share of the drivetrain in the gear
    float inverseInertia = 0;                // 1 / effectiveInertia
    float driveTorque = 0, brakeTorque = 0;  // N m; brakeTorque resists in either direction
    float passTime = 0;                      // s

    // --- suspension -------------------------------------------------------------------------------
    float staticWeight = 0;                 // share of the vehicle's weight
    float restHeight = 0, lowestPoint = 0;  // m: y of the hanging wheel's centre, and of the ground at rest
    float travel = 0;                       // m
    float compression = 0;                  // m, of tyre and spring; 0 without contact
    float signedCompression = 0;            // negative: above the ground
    float travelRatio = 1;                  // share of a compression that the suspension takes
    float springRate = 0;                   // N/m
    struct Damper {                         // N s/m, with another rate beyond the knee's speed
        float slow = 0, fast = 0, knee = 0, offset = 0;
    } bump, rebound;
    float negativeForceScale = 0;  // factor for a load below 0
    float share = 0;               // N of load that the springs don't carry
    struct {
        float force = 0, pitch = 0, roll = 0;
    } shareOf;           // factors of the body's force and torques that give `share`
    float jackLift = 0;  // m

    // --- ground -----------------------------------------------------------------------------------
    const TerrainMaterial* surface = nullptr;
    Vec3 groundNormal, contactPoint;
    float groundGrip = 0;   // of the surface under the wheel
    float surfaceGrip = 1;  // of the road at the vehicle's waypoint
    struct {
        float x = 0, z = 0;
    } anchor;  // in the world: where a standing tyre holds on to the ground

    // --- tyre: what it does -----------------------------------------------------------------------
    float load = 0;  // N
    Vec3 force;      // N
    float lateralForce = 0, peakForce = 0;
    float slipSpeed = 0;              // m/s, over the ground in any direction
    float saturation = 0, usage = 0;  // 1 gripping, 0 sliding; share of the grip in use
    float pressure = 190;             // kPa
    float tread = 0;                  // 1 new, 0 worn through
    float treadGrip = 0, warmUp = 0;  // grip left by the tread; 0 cold, 1 warm
    float grip = 0;                   // with tread, warmth, driver and track counted in

    // --- tyre: its compound -----------------------------------------------------------------------
    int compound = 0;
    const TireParameters* tyre = nullptr;
    float tyreRadius = 0.3f, rollingRadius = 0.3f, rimRadius = 0;  // m
    float radiusGrowth = 0, radiusDeflection = 0;                  // m s/rad, m/N
    float baseGrip = 0, coldGrip = 0;
    float warmUpRate = 0, wearRate = 0;
    std::array<float, 17> wearGrip{};  // by sixteenths of wear, from new to worn through
    LoadSensitivityCurveF loadSensitivity;
    TireLoadCurveF peakSlip;
    std::array<float, 3> curveShape{};            // coefficients of the slip curve
    float speedSensitivity = 0, speedEffect = 0;  // the compound's `SpeedEffects`
    float rollingResistance = 0;                  // N m for each N of load
    struct {
        float groove = 0, marbles = 0, dampness = 0, wetness = 0;
    } roadEffects;

    // --- brake ------------------------------------------------------------------------------------
    float brakeTemperature = 0;                    // K
    float brakeGlowStart = 0, brakeGlowScale = 0;  // K, 1/K
    float inverseBrakeTorque = 0;                  // 1/(N m) at full pedal

    void FitTyre(const TireBrand& brand, const TireParameters& parameters, float strength, float wearScale);
    void SetTread(float left);                 // also sets the grip that goes with it
    float GetGripForce(float withLoad) const;  // N, at rest on a surface with full grip
    float GetUsableTorque() const;             // N m that the tyre takes beside its lateral force
    // Where the centre of the freely hanging wheel is.
    Vec3 GetMountPoint() const { return {wheelPosition.x, restHeight, wheelPosition.z}; }
    void SetSteerAngle(float angle) {
        steerAngle = angle, steerCos = std::cos(angle), steerSin = std::sin(angle);
    }
    WheelPose GetPose() const;
    float GetBrakeGlow() const;  // 0 to 1

    // One pass of the simplified motion calls these three in their order. The orientation is the vehicle's.
    void UpdateGroundContact(const Matrix33& orientation);
    void ComputeTyreForce(float speedFactor, const Vec3& contactVelocity, const Matrix33& orientation);
    void IntegrateSpin();
};
