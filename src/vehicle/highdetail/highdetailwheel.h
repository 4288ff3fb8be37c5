// One wheel of the high-detail vehicle with its suspension, tyre and brake. Temperatures in kelvin,
// everything else in SI units unless stated.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <mutex>

#include "foundation/vector.h"
#include "physics/rigidbody.h"
#include "tyre/tirebrand.h"
#include "vehicle/highdetail/springdamper.h"
#include "vehicle/loadsensitivity.h"

class GarageSetup;
class RigidRingTire;
class VehicleDefinition;
class VehicleSlot;
class pmModelBody;
struct TerrainMaterial;
struct pmModelJoint;

struct HighDetailWheel {
    static constexpr double noAnchor = -1.7976931348623157e308;

    HighDetailWheel();
    ~HighDetailWheel();
    void Reset();  // as new, with no tyre

    // --- setting up -------------------------------------------------------------------------------
    void Setup(const GarageSetup& setup, const VehicleDefinition& definition);  // all but the tyre
    void SetupTire(const TireBrand* brand, const TireParameters& tire);
    void SetSpringRubber(double rate) { spring.linearRate = springRateBase + springRubberFactor * rate; }

    // --- every step -------------------------------------------------------------------------------
    void UpdateBody();                              // moves the wheel body with its carrier and turns it
    void AlignUpright(const pmModelBody& chassis);  // turns the upright to its toe and camber
    void ComputeForce(bool onSlipCurves, double time, VehicleSlot* owner);  // adds it to the wheel body
    double TakeAxleTorque();  // takes it off the wheel body: the drivetrain turns the wheel
    void UpdateBrake(double step);
    void UpdateHeatAndWear(double step);  // of a tyre on slip curves
    void UpdatePickup(double step);
    bool IsOnLooseGround() const;

    // --- tyre -------------------------------------------------------------------------------------
    void SetPressure(double pressure);  // kPa, at the reference temperature
    void SetWear(double wear);
    void Puncture();
    void StepRing(bool last, double step);            // a rigid-ring tyre, before the forces are computed
    void ResetRing();                                 // puts the ring where the wheel is, without a twist
    void RestoreRing();                               // `ResetRing` with its last heat, pressure and wear
    void CaptureContact(const pmModelBody& chassis);  // for the contact display

    int wheelIndex = 0;

    // --- bodies and place -------------------------------------------------------------------------
    pmModelBody* wheelBody = nullptr;
    pmModelBody* suspensionBody = nullptr;  // the upright; null: the wheel hangs on the rear axle
    pmModelBody* carrier = nullptr;         // what carries the wheel: upright or rear axle
    pmModelJoint* wheelJoint = nullptr;     // between wheel and upright
    bool detached = false;                  // the wheel is off
    bool springDetached = false;            // the wheel's suspension is off as well
    Vec3d staticPosition;                   // of the wheel when the car stands, chassis frame
    Vec3d uprightPosition;                  // of the upright when the car stands, chassis frame
    // Rotation vectors. The alignment is that of the upright to the chassis: toe and camber. The other two
    // are those of the wheel to what carries it: as set up, and as crashes have bent it.
    Vec3d alignment, setupAngles, currentAngles;
    bool alignmentSet = false;  // whether currentAngles are in use
    double bend = 0;            // rad, accumulated

    // --- spin -------------------------------------------------------------------------------------
    double spinAngle = 0, spinRate = 0;  // rad, rad/s; negative when rolling ahead
    double baseSpinInertia = 1, inverseSpinInertia = 1;
    double brakeLimit = 0;      // N m that brake and bearing can hold
    double frictionTorque = 0;  // N m of the bearing

    // --- suspension spring ------------------------------------------------------------------------
    SpringDamperUnit spring;
    double motionRatio = 1;
    double springRateBase = 0, springRubberFactor = 0;  // rate = base + factor x rubber
    Vec3d springOnSuspension, springOnChassis;          // attachments in their bodies' frames
    Vec3d suspensionOffset, chassisOffset;              // the attachments in world axes, from bodies' centres
    Vec3d springDirection;                              // from the chassis to the suspension
    double springRestLength = 0, springLength = 0, springTravel = 0, springSpeed = 0, springForce = 0;

    // --- tyre: shape and springs ------------------------------------------------------------------
    double tireRadius = 0.325, radiusSpinGrowth = 0;  // m, m per rad/s
    double treadHalfWidth = 0;
    double tireSpring = 0, tireDamper = 0;
    double speedRadiusBase = 0, speedRadiusGain = 0;  // radius by speed; used if the base is above 0
    double pressureSpringRate = 0, speedSpringGain = 0, pressureSpringBase = 0;
    double rollRadiusBase = 0, rollRadiusSpeedGain = 0, rollRadiusLoadScale = 0, rollRadiusLoadExponent = 0;
    double rimRadius = 0, rimSpring = 0, rimDamper = 0, rimSparkSpeed2 = 0;
    double tireRollResistance = 0;  // N m per m of penetration

    // --- tyre: grip -------------------------------------------------------------------------------
    double gripSpeedFalloff = 0, peakLoadSpeedGain = 0;
    LoadSensitivityCurve latLoad, longLoad;
    double latGripDry = 0, latGripWetLoss = 0, longGripDry = 0, longGripWetLoss = 0;
    TireLoadCurve latPeakSlip, longPeakSlip;  // the slip of best grip, by load
    const TireSlipCurve *latCurve = nullptr, *brakingCurve = nullptr, *tractiveCurve = nullptr;
    double gripUsedScale = 0;
    double trailFactor = 0;  // m/N: trail by load
    double slipHeatBase = 0, slipHeatPeakGain = 0;
    double camberLatEffect = 0, optimumCamber = 0, camberLongEffect = 0, camberRiseScale = 0,
           camberFallScale = 0;
    double lowSpeedLimit = 0, lowSpeedInverse = 0;  // m/s, s/m; a slower tyre is held by its anchor

    // --- tyre: what the last force evaluation left ------------------------------------------------
    Vec3d anchorPoint;
    double anchorTime = noAnchor;
    const TerrainMaterial* surface = nullptr;
    double penetration = 0, tireLoad = 0, camber = 0;
    double slideSpeed = 0, gripLimit = 0, gripUsed = 0, slipHeatFactor = 0;
    double lateralForce = 0, longitudinalForce = 0;
    double lateralSlideVelocity = 0, longitudinalSlideVelocity = 0;
    double lateralVelocity = 0, longitudinalVelocity = 0;
    double surfaceGrip = 1, wetness = 0;

    // What a midpoint step goes back to.
    struct Saved {
        double spinAngle = 0, spinRate = 0;
        Vec3d anchorPoint;
        double anchorTime = noAnchor;
    } saved;

    // --- tyre: heat, pressure and wear ------------------------------------------------------------
    double referenceTemperature = 293.15, optimumTemperature = 0, inverseOptimumTemperature = 0;
    double coldGripSlope = 0, hotGripSlope = 0, blowTemperature = 0;
    double optimumPressureBase = 0, optimumPressureLoadGain = 0, pressureGripSlope = 0;  // kPa, kPa/N, factor
    std::array<double, 3> treadTemperature{};                                            // across the tread
    double carcassTemperature = 0;
    double gasConstant = 0, tirePressure = 0, setPressure = 0;         // kPa/K, kPa, kPa
    double springBase = 0, springPerPressure = 0;                      // N/m, N/m per kPa
    double thermalGrip = 1, tireWear = 1, wearGrip = 1, wearRate = 0;  // wear: 1 new, 0 worn through
    std::array<double, 17> wearGripTable{};                            // from new to worn through
    double camberHeatSpread = 0, pressureHeatSpread = 0, rollingHeat = 0, slidingHeat = 0;
    double trackConduction = 0, airCoolingBase = 0, airCoolingSpeed = 0, carcassTransfer = 0;
    bool punctured = false;
    double pickup = 0;  // dirt on the tyre, 0 to 1

    // --- brake ------------------------------------------------------------------------------------
    double brakeTorque = 0;        // N m in the last drivetrain step
    double brakeTorqueFactor = 0;  // N m at full pressure, as far as its temperature allows
    double brakeFullFactor = 0;    // N m at its best temperatures
    double brakeOptimumLow = 0, brakeOptimumHigh = 0;
    double brakeColdLimit = 0, brakeColdFadeScale = 0, brakeHotLimit = 0, brakeHotFadeScale = 0;
    double brakeTemperature = 0, brakeHeating = 0, brakeCoolingBase = 0, brakeCoolingSpeed = 0;
    double discThickness = 0, discInertiaPerThickness = 0, discWearRate = 0, discFailureThickness = 0;
    double brakeGlowStart = 0, brakeGlowScale = 0;

    // --- rigid-ring tyre --------------------------------------------------------------------------
    std::unique_ptr<RigidRingTire> ringTire;
    int ringStepCounter = 0;      // the ring's heat is updated in every third step
    Vec3d ringForce, ringTorque;  // on the wheel body
    Vec3d rollingDirection;       // backwards along the ground

    // Where the tyre touches the ground, for the contact display.
    struct ContactEntry {
        Vec3d position;       // world
        uint32_t colour = 0;  // 0xRRGGBB
        int16_t row = 0;
        uint16_t element = 0;
    };
    struct ContactDisplay {
        std::mutex lock;  // the drawing thread reads it
        Matrix33d orientation;
        Vec3d position;
        int count = 0;
        std::array<ContactEntry, 128> entries;
    } contactDisplay;

  private:
    void SetSlipCurves(const TireBrand* brand, const TireParameters& tire);
    void SetHeat(const TireParameters& tire);
    void SetRing(const TireBrand* brand, const TireParameters& tire);
    void UpdatePressure();
    void UpdateSpinInertia();
    pTavik::pmRigidBody MakeRim() const;  // what a rigid-ring tyre sits on
};
