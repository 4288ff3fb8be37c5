// What the rest of the game asks of a car's physics model and tells it. The base class is a model of nothing:
// it answers every question neutrally and ignores every order, so that a model has only what it supports.
//
// Wheels: 0 front left, 1 front right, 2 rear left, 3 rear right. Vectors are in the world unless a comment
// says otherwise, temperatures in degrees Celsius. References that are returned live until the next step.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "foundation/vector.h"

class VehicleSlot;
struct PluginWheelTelemetry;  // vehicle/plugintelemetry.h
struct TerrainMaterial;

// The pose of a wheel in the chassis' axes, from the car's reference point. For a wheel that has come off it
// is its place in the world, with zeroed matrices.
struct WheelPose {
    Vec3d position;
    Matrix33d orientation, upright;
    double spin = 0;  // rad/s
};

// The ring of a rigid-ring tyre, relative to its wheel.
struct TireRingPose {
    Vec3d position;
    Matrix33d orientation;
    double loadedRadius = 0;                  // m
    double sideLoad = 0, axleTorqueLoad = 0;  // on the tread, scaled for display
};

// What sound and graphics show of a car's wheels and exhaust. Levels from 0 to 1.
struct VehicleEffects {
    struct Wheel {
        float skid = 0, squeal = 0;
        int squealSteps = 0;                       // `squeal` in 16ths; 20 without a physics model
        const TerrainMaterial* surface = nullptr;  // null without load
        float slideSpeed = 0;                      // speed of the wheel's centre less 2, in m/s
        float brakeGlow = 0;
    };
    std::array<Wheel, 4> wheels;
    std::array<float, 3> exhaust{};  // white smoke, black smoke, flames
};

// A car's damage and wear as other players get it; the layout is in highdetail/damagerecord.cpp.
using PackedVehicleState = std::array<uint8_t, 120>;

class AdvancedVehicleModelBase {
  public:
    virtual ~AdvancedVehicleModelBase() = default;

    // --- life -------------------------------------------------------------------------------------
    virtual void Load(VehicleSlot&) {}
    virtual void Release() {}
    virtual void Place(const Vec3d& /*position*/, const Vec3d& /*angles*/) {}
    virtual void StopMotion() {}
    // Steps to the target time; if adaptive, in shorter steps where the forces change fast.
    virtual void Step(double /*targetTime*/, bool /*adaptive*/) {}
    virtual double GetTimeStep() const { return 0; }  // s
    virtual void SetSimTime(double) {}

    // --- collisions -------------------------------------------------------------------------------
    virtual void ClearCollisionForce() {}
    // Force and torque act at the reference point in every step until they are changed.
    virtual void SetCollisionForce(const Vec3d& /*force*/, const Vec3d& /*torque*/) {}
    virtual void AddCollisionForceAtPoint(const Vec3d& /*point*/, const Vec3d& /*force*/) {}
    virtual void MoveBy(const Vec3d& /*offset*/, const Matrix33d& /*rotation*/) {}

    // --- damage -----------------------------------------------------------------------------------
    virtual void ReattachPart(int /*wheel*/) {}
    virtual void DetachPart(int /*wheel*/) {}
    virtual void ApplyDamage1(double) {}  // damages front wing and body
    virtual void ApplyDamage2(double) {}  // damages body and diffuser
    virtual void ApplyDamage3(double) {}  // damages rear wing and diffuser
    virtual void Repair(bool /*full*/) {}
    virtual double GetRepairableDamage() const { return 0; }
    virtual double GetSuspensionDamage() const { return 0; }  // 0 to 1

    // --- means of the last 8 force evaluations ----------------------------------------------------
    virtual double GetFrontWingHeight() const { return 0; }  // m
    virtual double GetFrontRideHeight() const { return 0; }  // m
    virtual double GetRearRideHeight() const { return 0; }   // m
    virtual double GetDrag() const { return 0; }             // N
    virtual double GetFrontDownforce() const { return 0; }   // N
    virtual double GetRearDownforce() const { return 0; }    // N

    // --- controls and drivetrain ------------------------------------------------------------------
    virtual VehicleSlot* GetSlot() const { return nullptr; }
    virtual int GetGear() const { return 0; }  // -1 reverse, 0 neutral
    // The controls as the driver aids have changed them.
    virtual double GetSteering() const { return 0; }
    virtual double GetThrottle() const { return 0; }
    virtual double GetBrake() const { return 0; }
    virtual double GetClutch() const { return 0; }  // 1: open
    virtual int GetLaunchControlState() const { return 0; }
    virtual double GetThrottleCut() const { return 0; }   // throttle that the aids take back
    virtual double GetEngineTorque() const { return 0; }  // N m
    // The controls as they were before the driver aids changed them.
    virtual double GetUnfilteredSteering() const { return 0; }
    virtual double GetUnfilteredThrottle() const { return 0; }
    virtual double GetUnfilteredBrake() const { return 0; }
    virtual double GetUnfilteredClutch() const { return 0; }
    virtual double GetDrivelineRPM() const { return 0; }        // gearbox side of the clutch
    virtual double GetEngineSpeed() const { return 0; }         // rad/s
    virtual double GetEngineSpeedLimited() const { return 0; }  // kept within the range of the torque curve
    virtual double GetFuel() const { return 0; }                // l
    virtual double GetSteeringTorque() const { return 0; }      // in fact N on the steering rack
    virtual double GetForceFeedbackTorque() const { return 0; }
    virtual double GetDrivenWheelSpeed() const { return 0; }
    virtual double GetDrivetrainTorque() const { return 0; }  // N m

    // --- wheels -----------------------------------------------------------------------------------
    virtual double GetWheelSpin(int /*wheel*/) const { return 0; }               // rad/s
    virtual double GetTireSlideSpeed(int /*wheel*/) const { return 0; }          // m/s
    virtual double GetTireGripLimit(int /*wheel*/) const { return 0; }           // N
    virtual double GetTireGripUsed(int /*wheel*/) const { return 0; }            // in fact 1 grips, 0 slides
    virtual double GetBrakeTemperatureKelvin(int /*wheel*/) const { return 0; }  // K
    virtual double GetTireLoad(int /*wheel*/) const { return 0; }                // N
    virtual double GetTireWear(int /*wheel*/) const { return 0; }                // 1 new, 0 worn through
    virtual double GetTireTemperature(int /*wheel*/, int /*zone*/) const { return 0; }
    virtual double GetTireTemperatureMean(int /*wheel*/) const { return 0; }
    virtual double GetBrakeTemperature(int /*wheel*/) const { return 0; }

    // --- engine -----------------------------------------------------------------------------------
    virtual bool IsStarterRunning() const { return false; }
    virtual double GetStarterTime() const { return 0; }  // s that the starter still has to turn
    virtual bool IsOilOverheated() const { return false; }
    virtual bool IsEngineBlown() const { return false; }
    virtual double GetEngineFailureEffect1() const { return 0; }  // white smoke
    virtual double GetEngineFailureEffect2() const { return 0; }  // black smoke
    virtual double GetEngineFailureEffect3() const { return 0; }  // flames
    virtual double GetOilTemperature() const { return 0; }
    virtual double GetOilGauge() const { return 0; }  // pressure
    virtual double GetWaterTemperature() const { return 0; }
    virtual double GetFuelPressure() const { return 0; }

    // --- settings ---------------------------------------------------------------------------------
    virtual double GetDamageScale() const { return 0; }                      // in fact the radiator's setting
    virtual void SetWheelSetupValue(int /*wheel*/, int /*kind*/, double) {}  // kind: `GarageSetup::OfWheel`
    virtual void SetSetupValue(int /*kind*/, double) {}                      // kind: `GarageSetup::General`
    virtual void SetFuel(double) {}
    virtual void SetTireWear(int /*wheel*/, double) {}
    virtual void SetTireCompound(int /*wheel*/, int /*compound*/) {}
    virtual void ToggleSpeedLimiter() {}
    virtual void SetSpeedLimiter(bool /*on*/, bool /*silent*/) {}
    virtual bool IsSpeedLimiterOn() const { return false; }
    virtual bool HasSpeedLimiter() const { return false; }
    virtual bool IsFirstInputFilterHeld() const { return false; }   // in fact whether the front flap opens
    virtual bool IsSecondInputFilterHeld() const { return false; }  // in fact whether the rear flap opens
    virtual void AdjustFrontAntiSway(int /*steps*/) {}
    virtual void AdjustRearAntiSway(int /*steps*/) {}
    virtual void AdjustBrakeBias(int /*steps*/) {}
    virtual void AdjustEngineBoost(int /*steps*/) {}
    // Reason: 0 a sequential shift, 1 a direct choice, 4 automatic.
    virtual void RequestGear(int /*gear*/, int /*reason*/) {}
    virtual int GetBrakeBiasSetting() const { return 0; }
    virtual int GetEngineBoostSetting() const { return 0; }
    virtual int GetFrontCompound() const { return 0; }
    virtual int GetRearCompound() const { return 0; }

    // --- wheels, as they are shown ----------------------------------------------------------------
    virtual double GetWheelHeight(int /*wheel*/) const { return 0; }  // m, as in `WheelPose`
    virtual WheelPose GetWheelPose(int /*wheel*/) const { return {}; }
    virtual TireRingPose GetTireRingPose(int /*wheel*/) const { return {}; }
    // One packed word for each node of the tyre's ring, from the node `first` on.
    virtual void GetTireContactSamples(int /*wheel*/, int /*first*/, std::span<uint16_t> out) const {
        for (uint16_t& sample : out) sample = 0;
    }
    virtual double GetSpringTravel(int /*wheel*/) const { return 0; }  // m
    virtual double GetSpringSpeed(int /*wheel*/) const { return 0; }   // m/s; 0 for a wheel that is off
    virtual const TerrainMaterial* GetWheelSurface(int /*wheel*/) const { return nullptr; }
    virtual void SetWheelRotation(int /*wheel*/, double /*angle*/) {}  // rad
    virtual double GetWheelRotation(int /*wheel*/) const { return 0; }
    virtual bool IsTirePunctured(int /*wheel*/) const { return false; }
    virtual void GetWheelTelemetry(int /*wheel*/, PluginWheelTelemetry&) const {}
    virtual double GetTirePickup(int /*wheel*/) const { return 0; }  // dirt on the tyre, 0 to 1

    // --- chassis ----------------------------------------------------------------------------------
    virtual const Vec3d& GetReferencePoint() const { return zeroVector; }  // in the chassis frame
    virtual Vec3d GetReferencePointWorld() const { return {}; }
    virtual const Matrix33d& GetOrientation() const { return identityMatrix; }
    virtual const Vec3d& GetVelocity() const { return zeroVector; }
    virtual Vec3d GetAcceleration() const { return {}; }
    virtual Vec3d GetAngularAcceleration() const { return {}; }  // in the chassis' axes
    virtual const Vec3d& GetAngularVelocity() const { return zeroVector; }
    struct HeadPose {
        Vec3 position, angles;  // from the head's neutral pose, in the chassis' axes
    };
    virtual HeadPose GetDriverHeadPose() const { return {}; }

    // --- orders -----------------------------------------------------------------------------------
    virtual void ToggleEngine() {}
    virtual void RequestEngineStart() {}
    virtual bool IsEngineRunning() const { return false; }
    virtual void StartEngine(bool /*instant*/) {}
    virtual void StopEngine() {}
    virtual void BlowEngine() {}
    // Gives the car this motion, and puts in a gear that fits.
    virtual void SetVelocity(const Vec3d& /*velocity*/, const Vec3d& /*angularVelocity*/ = {}) {}
    enum HoldState { notHeld, heldByBrakes, heldByCrew };
    virtual void SetHoldState(int) {}
    virtual int GetHoldState() const { return 0; }
    // Lifts the car at its four corners by these heights, in m; all 0 lets it go.
    virtual void SetAnchors(const std::array<double, 4>& /*heights*/) {}
    virtual void SetWheelDamage(int /*wheel*/, double) {}  // negative: repairs
    virtual void PunctureTire(int /*wheel*/) {}
    virtual void SetPackedState(const PackedVehicleState&) {}
    virtual PackedVehicleState GetPackedState() const { return {}; }
    virtual void ApplyDriverAids() {}
    virtual int GetDriverAid(int /*aid*/) const { return 0; }
    virtual void GetWheelEffects(VehicleEffects&) const {}

    // --- development displays, main thread --------------------------------------------------------
    virtual void DrawTireContactDisplay() {}
    virtual int GetEditorMode() const { return 0; }
    virtual void DrawDebugOverlay() {}
    virtual void DrawEditorOverlay(int /*mode*/) {}
    virtual bool IsUnderSpecialControl() const { return false; }
    virtual void SetUnderSpecialControl(bool) {}

  private:
    static constexpr Vec3d zeroVector{};
    static constexpr Matrix33d identityMatrix{};
};
