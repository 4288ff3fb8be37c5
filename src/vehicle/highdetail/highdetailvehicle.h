// The full physics model of the player's car: an articulated body model with springs, tyres, aerodynamics,
// drivetrain, engine and driver aids. One object drives one car; SI units, temperatures in kelvin.
//
// Its operations are spread over files by what they do:
//   highdetailvehicle.cpp: the simple questions and orders of the interface
//   layout.cpp: lays the chassis out from graphics, definition and setup
//   transfer*.cpp: takes over the definition and the setup
//   forces.cpp: all forces of one integration stage
//   aero.cpp, tire*.cpp, wheels.cpp, drivetrain.cpp, input*.cpp, ...
#pragma once

#include <array>
#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "game/settings/mpfile.h"
#include "input/vehiclecontrols.h"
#include "physics/model.h"
#include "vehicle/advancedvehiclemodelbase.h"
#include "vehicle/highdetail/aeroelement.h"
#include "vehicle/highdetail/headmodel.h"
#include "vehicle/highdetail/highdetailwheel.h"
#include "vehicle/vehicle.h"
#include "vehicledata/setup/garagesetup.h"

namespace pTavik {
class pmRigidBody;
}
struct StepInput;
class InputHistory;
struct Waypoint;
class EngineTorqueTable;
class TireBrand;
class TireCompound;

// Why a gear is asked for, and what the last change is remembered by.
struct GearReason {
    enum : int { sequential = 0, direct = 1, automatic = 4 };
};
struct ShiftCode {
    enum : int { manualDown = 2, manualUp = 3, automaticDown = 5, automaticUp = 6 };
};

// An anti-roll bar, with what the driver may change while driving.
struct AntiSwayBar {
    double motionFactor = 1;
    bool springBased = false, zeroDetaches = false, onboard = false;
    double base = 0, rateFactor = 0, ratePower = 0;
    GarageParameter setting;
    double rate = 0;  // N/m at the wheels

    void UpdateRate();  // from the setting
};

// The engine's torque, sampled every 8 rad/s.
struct HighDetailEngineCurve {
    struct Point {
        double closed = 0, gain = 0;  // N m: closed throttle, and what full throttle adds
    };
    static constexpr double spacing = 8;  // rad/s
    std::vector<Point> points;
    double boostTorque = 1, boostPower = 0;  // of the applied boost level
    double ramTorque = 0, ramPower = 0;

    double Lookup(double speed, double throttle, double ram) const;
};

class HighDetailVehicle final : public AdvancedVehicleModelBase {
  public:
    HighDetailVehicle();
    ~HighDetailVehicle() override;

    // --- the interface, in its order --------------------------------------------------------------
    void Load(VehicleSlot& slot) override;
    void Release() override;
    void Place(const Vec3d& position, const Vec3d& angles) override;
    void StopMotion() override;
    void Step(double targetTime, bool adaptive) override;
    double GetTimeStep() const override { return stepLength; }
    void SetSimTime(double seconds) override { simTime = seconds; }
    void ClearCollisionForce() override { collisionForce = collisionTorque = {}; }
    void SetCollisionForce(const Vec3d& force, const Vec3d& torque) override {
        collisionForce = force;
        collisionTorque = torque;
    }
    void AddCollisionForceAtPoint(const Vec3d& point, const Vec3d& force) override;
    void MoveBy(const Vec3d& offset, const Matrix33d& rotation) override;
    void ReattachPart(int wheel) override { SetWheelAttached(wheel, true); }
    void DetachPart(int wheel) override { SetWheelAttached(wheel, false); }
    void ApplyDamage1(double amount) override;
    void ApplyDamage2(double amount) override;
    void ApplyDamage3(double amount) override;
    void Repair(bool full) override;
    double GetRepairableDamage() const override;
    double GetSuspensionDamage() const override;
    double GetFrontWingHeight() const override { return MeanReadout(&AeroReadout::frontWingHeight); }
    double GetFrontRideHeight() const override { return MeanReadout(&AeroReadout::frontRideHeight); }
    double GetRearRideHeight() const override { return MeanReadout(&AeroReadout::rearRideHeight); }
    double GetDrag() const override { return MeanReadout(&AeroReadout::drag); }
    double GetFrontDownforce() const override { return MeanReadout(&AeroReadout::frontDownforce); }
    double GetRearDownforce() const override { return MeanReadout(&AeroReadout::rearDownforce); }
    VehicleSlot* GetSlot() const override { return owner; }
    int GetGear() const override { return currentGear; }
    double GetSteering() const override { return steering; }
    double GetThrottle() const override { return throttle; }
    double GetBrake() const override { return brake; }
    double GetClutch() const override { return 1 - (1 - clutchA) * (1 - clutchB); }
    int GetLaunchControlState() const override { return launchState; }
    double GetThrottleCut() const override { return throttleCut; }
    double GetEngineTorque() const override { return engineTorque; }
    double GetUnfilteredSteering() const override { return unfilteredSteering; }
    double GetUnfilteredThrottle() const override { return unfilteredThrottle; }
    double GetUnfilteredBrake() const override { return unfilteredBrake; }
    double GetUnfilteredClutch() const override { return unfilteredClutch; }
    double GetDrivelineRPM() const override;
    double GetEngineSpeed() const override { return engineSpeed; }
    double GetEngineSpeedLimited() const override;
    double GetFuel() const override { return fuel; }
    double GetSteeringTorque() const override { return steeringTorque; }
    double GetForceFeedbackTorque() const override;
    double GetDrivenWheelSpeed() const override { return MeanDrivenSpin() * finalDrive; }
    double GetDrivetrainTorque() const override { return gearboxTorque; }
    double GetWheelSpin(int wheel) const override { return At(wheel).spinRate; }
    double GetTireSlideSpeed(int wheel) const override { return At(wheel).slideSpeed; }
    double GetTireGripLimit(int wheel) const override { return At(wheel).gripLimit; }
    double GetTireGripUsed(int wheel) const override { return At(wheel).gripUsed; }
    double GetBrakeTemperatureKelvin(int wheel) const override { return At(wheel).brakeTemperature; }
    double GetTireLoad(int wheel) const override { return At(wheel).tireLoad; }
    double GetTireWear(int wheel) const override { return At(wheel).tireWear; }
    double GetTireTemperature(int wheel, int zone) const override;
    double GetTireTemperatureMean(int wheel) const override;
    double GetBrakeTemperature(int wheel) const override;
    bool IsStarterRunning() const override { return starterTime > starterThreshold; }
    double GetStarterTime() const override { return starterTime; }
    bool IsOilOverheated() const override { return oilTemperature > oilLimit; }
    bool IsEngineBlown() const override { return engineLife <= 0; }
    double GetEngineFailureEffect1() const override { return failureEffects[0]; }
    double GetEngineFailureEffect2() const override { return failureEffects[1]; }
    double GetEngineFailureEffect3() const override { return failureEffects[2]; }
    double GetOilTemperature() const override;
    double GetOilGauge() const override { return oilGauge; }
    double GetWaterTemperature() const override;
    double GetFuelPressure() const override;
    double GetDamageScale() const override { return radiatorSetting; }
    void SetWheelSetupValue(int wheel, int kind, double value) override;
    void SetSetupValue(int kind, double value) override;
    void SetFuel(double litres) override { fuel = litres; }
    void SetTireWear(int wheel, double wear) override { At(wheel).tireWear = wear; }
    void SetTireCompound(int wheel, int compound) override;
    void ToggleSpeedLimiter() override;
    void SetSpeedLimiter(bool on, bool silent) override;
    bool IsSpeedLimiterOn() const override { return speedLimiterFitted && speedLimiterOn; }
    bool HasSpeedLimiter() const override { return speedLimiterFitted; }
    bool IsFirstInputFilterHeld() const override { return frontWing.flapRequested; }
    bool IsSecondInputFilterHeld() const override { return rearWing.flapRequested; }
    void AdjustFrontAntiSway(int steps) override;
    void AdjustRearAntiSway(int steps) override;
    void AdjustBrakeBias(int steps) override;
    void AdjustEngineBoost(int steps) override;
    void ApplyMaxEngineBoost();
    void ApplySelectedEngineBoost();
    void RequestGear(int gear, int reason) override;
    int GetBrakeBiasSetting() const override { return brakeBiasSetting.chosen; }
    int GetEngineBoostSetting() const override { return boostSetting.chosen; }
    int GetFrontCompound() const override { return frontCompound; }
    int GetRearCompound() const override { return rearCompound; }
    double GetWheelHeight(int wheel) const override;
    WheelPose GetWheelPose(int wheel) const override;
    TireRingPose GetTireRingPose(int wheel) const override;
    void GetTireContactSamples(int wheel, int first, std::span<uint16_t> out) const override;
    double GetSpringTravel(int wheel) const override { return At(wheel).springTravel; }
    const TerrainMaterial* GetWheelSurface(int wheel) const override { return At(wheel).surface; }
    void SetWheelRotation(int wheel, double angle) override { At(wheel).spinAngle = angle; }
    double GetWheelRotation(int wheel) const override { return At(wheel).spinAngle; }
    bool IsTirePunctured(int wheel) const override { return At(wheel).punctured; }
    void GetWheelTelemetry(int wheel, PluginWheelTelemetry& out) const override;
    double GetTirePickup(int wheel) const override { return At(wheel).pickup; }
    const Vec3d& GetReferencePoint() const override { return referencePoint; }
    Vec3d GetReferencePointWorld() const override;
    const Vec3d& GetBodyOrigin() const { return bodyOrigin; }
    const Matrix33d& GetOrientation() const override;
    const Vec3d& GetVelocity() const override;
    Vec3d GetAcceleration() const override;
    Vec3d GetAngularAcceleration() const override;
    const Vec3d& GetAngularVelocity() const override;
    HeadPose GetDriverHeadPose() const override;
    void ToggleEngine() override { engineRunning = !engineRunning; }
    void RequestEngineStart() override;
    bool IsEngineRunning() const override { return engineRunning; }
    void StartEngine(bool instant) override;
    void StopEngine() override;
    void BlowEngine() override;
    void SetVelocity(const Vec3d& velocity) override;
    void SetHoldState(int state) override { holdState = state; }
    int GetHoldState() const override { return holdState; }
    void SetAnchors(const std::array<double, 4>& heights) override;
    void SetWheelDamage(int wheel, double amount) override;
    void PunctureTire(int wheel) override;
    void SetPackedState(const PackedVehicleState& state) override;
    PackedVehicleState GetPackedState() const override;
    void ApplyDriverAids() override;
    int GetDriverAid(int aid) const override { return aids[size_t(aid)]; }
    void GetWheelEffects(VehicleEffects& out) const override;
    void DrawTireContactDisplay() override;
    int GetEditorMode() const override { return editorMode; }
    void DrawDebugOverlay() override;
    void DrawEditorOverlay(int mode) override;
    bool IsUnderSpecialControl() const override { return specialControl; }
    void SetUnderSpecialControl(bool on) override { specialControl = on; }

    // --- loading, in this order -------------------------------------------------------------------
    void BindModelBodies(std::string_view modelFile);
    // Writes what it finds about the corners into the definition. False when the physics model lacks a body:
    // then the car can't be driven.
    [[nodiscard]] bool BuildChassisLayout(const GarageSetup& setup, VehicleDefinition& definition,
                                          const Vehicle::GraphicsLayout& graphics);
    void TransferDefinition(const GarageSetup& setup, const VehicleDefinition& definition);
    void SetupHead(const Vec3& eyePoint, std::string_view headFile);

    // All of it for files that were read already. False, with the reason in the trace log, when they do not
    // make a car that can be driven.
    [[nodiscard]] bool Build(const GarageSetup& setup, VehicleDefinition& definition,
                             const Vehicle::GraphicsLayout& graphics);

    const pmModel& GetModel() const { return model; }
    // Drives by these controls in place of the player's devices; none: by the devices again.
    void SetControls(const VehicleControls* controls) { otherControls = controls; }

  private:
    HighDetailWheel& At(int wheel) { return wheels[size_t(wheel)]; }
    const HighDetailWheel& At(int wheel) const { return wheels[size_t(wheel)]; }

    // --- loading ----------------------------------------------------------------------------------
    class Layout;  // the work of BuildChassisLayout
    // The world point of a bar's end on that body, as the layout has it; none for an unknown bar.
    Vec3d* FindSuspensionBarPoint(const pmModelBody& body, std::string_view bar);
    void ApplyCaster(const GarageSetup& setup);
    void SetupSteeringGeometry(const GarageSetup& setup, const VehicleDefinition& definition);
    void SetupTire(int wheel);
    void SetupSlipCurves(HighDetailWheel& wheel, const TireParameters& tire);
    void SetupTireHeat(HighDetailWheel& wheel, const TireParameters& tire);
    void SetupRingTire(HighDetailWheel& wheel, const TireParameters& tire);
    double FindWetGripFactor(const TireParameters& tire) const;
    void TransferWheel(int wheel, const GarageSetup& setup, const VehicleDefinition& definition);
    void TransferAntiSway(const GarageSetup& setup, const VehicleDefinition& definition);
    void TransferThirdSprings(const GarageSetup& setup, const VehicleDefinition& definition);
    void TransferBrakesAndSteering(const GarageSetup& setup, const VehicleDefinition& definition);
    void TransferUndertray(const GarageSetup& setup, const VehicleDefinition& definition);
    void TransferAids(const VehicleDefinition& definition);
    void TransferFuel(const GarageSetup& setup, const VehicleDefinition& definition);
    void ApplyParcFerme(double fuelCapacity);
    void TransferAero(const GarageSetup& setup, const VehicleDefinition& definition);
    void TransferEngine(const GarageSetup& setup, const VehicleDefinition& definition);
    void ScaleLifetimes(int failureRate);
    void TransferDrivetrain(const GarageSetup& setup, const VehicleDefinition& definition);
    void SetDownshiftSpeeds(const std::array<double, 3>& algorithm);
    // A point that the definition gives from the middle of an axle, and in height from the car's floor: in
    // the chassis frame.
    Vec3d FromAxle(const Vec3d& point, bool front) const;
    Vec3d AxleCentre(bool front) const;  // between the wheel bodies, chassis frame

    // --- live settings ----------------------------------------------------------------------------
    void ApplyWedge(double value);
    void SetTrackBarHeight(double value);
    void ApplyFrontWing(double value);
    void ApplyRearWing(double value);
    void ApplyRadiator(double value);
    void ApplyBoostLevel(int level);
    void AdjustAntiSway(AntiSwayBar& bar, int steps, std::string_view label, std::string_view notAvailable);
    std::string FormatAntiSwayText(const AntiSwayBar& bar) const;

    // --- forces -----------------------------------------------------------------------------------
    void ComputeForces();
    void ApplyTestTorques();
    void ComputeContactForces();
    void ProbeFrontWing();
    struct UndertrayPoint;
    void ComputeUndertrayContact(UndertrayPoint& point);
    void ComputeSuspensionForces();
    struct AirAt;
    struct Wing;
    AirAt FindAir(const Vec3d& place, const Vec3d& velocity, double draftLiftMult) const;
    AirAt FindAir(const Vec3d& place, double draftLiftMult) const;  // of a point of the chassis
    void FindAirFlow();
    void ComputeAeroForces();
    void AddAeroForces(const AirAt& at, const AeroBody::Forces& forces);
    void ComputeWingForce(Wing& wing, double groundEffect);
    void ComputeFenderForce(const AeroElement& fender);
    void ComputeDiffuserForce(double front, double rear, const Vec3d& air);
    void TakeAeroReadout(const Vec3d& force, const Vec3d& torque, double front, double rear);
    void DamageBody(double amount);
    void ApplyPushAssist();
    void PushVehicle(float strength);
    void ComputeFuelSlosh();
    void ApplyLevelForces();
    void ApplySpecialControlForces();
    void ComputeTireForce(HighDetailWheel& wheel, double time);

    // --- wheels -----------------------------------------------------------------------------------
    // What carries the wheel: its upright or the rear axle.
    pmModelBody* GetCarrier(const HighDetailWheel& wheel) const {
        return wheel.suspensionBody ? wheel.suspensionBody : rearAxle;
    }
    void UpdateWheelBody(HighDetailWheel& wheel);
    void UpdateWheelBodies();
    static void SetBodyOrientationAndSpin(pmModelBody& body, const Matrix33d& orientation, const Vec3d& spin);
    static pTavik::pmRigidBody MakeRim(const HighDetailWheel& wheel);  // what a rigid-ring tyre sits on
    bool UsesSlipCurves() const;                                       // in place of rigid-ring tyres
    void StepRingTire(HighDetailWheel& wheel, bool last, double step);
    void ResetRingTire(HighDetailWheel& wheel);
    static double TakeAxleTorque(HighDetailWheel& wheel);
    void UpdateTireHeatAndWear(HighDetailWheel& wheel, double step);
    // In kPa, at the reference temperature.
    static void SetTirePressure(HighDetailWheel& wheel, double pressure);
    static void UpdateTirePressure(HighDetailWheel& wheel);
    void UpdateBrake(HighDetailWheel& wheel, double step);
    static void UpdateSpinInertia(HighDetailWheel& wheel);
    void SetWheelAttached(int wheel, bool attached);

    // The upright as the chassis and the alignment have it, turning with the car.
    void AlignUpright(HighDetailWheel& wheel);

    // --- drivetrain -------------------------------------------------------------------------------
    struct Couplings;  // what holds and what slips between wheels, driveline and engine
    double MeanDrivenSpin() const;
    bool IsDriven(int wheel) const;
    double EngineTorqueAt(double speed, double throttleInput, double ram, double feed, bool live);
    double FindEngineTorque(double step);
    void ApplyDifferentials(Couplings& c, double step) const;
    Couplings PrepareCouplings(double step);
    double SumOfDrivenSpins(const Couplings& c) const;
    double TurnDrivetrain(Couplings& c, double timeLeft);
    void ApplyDrivetrainReactions(const Couplings& c, double share);
    void StepDrivetrain(double step);

    // --- engine -----------------------------------------------------------------------------------
    double SmoothNoise() const;
    double GetFuelFeed() const;
    bool CanStartEngine() const;
    void PostVehicleSound(int sound) const;  // a `SoundSlot`
    double BurnFuel(double speed);
    void UpdateTemperatures(double speed, double fuelRate);
    void UpdateEngineCondition();
    void CoolFailedEngine();
    void FailEngine(bool heavy, bool bySpeed);

    // --- gears, limiters and idle -----------------------------------------------------------------
    double GearRatioOf(int gear) const { return gearRatios[size_t(std::max(gear, 0))]; }
    bool AreDrivenWheelsAbove(double value) const;  // their share of grip that is left
    void ManageEngineAndGearbox(int shiftLevel, int clutchAid, int flags);
    void ContinueGearChange(int shiftLevel, bool clutchAid, int flags);
    void LimitThrottle(double boost);
    void RemindOfSpeedLimiter();
    void HoldIdle();
    void StartStalledEngine(int shiftLevel);
    void TurnStarter();
    void FeedEngine();

    // --- driver input and aids --------------------------------------------------------------------
    void ApplyDriverInput();
    void RecordInput(const VehicleControls& controls);
    void ReadShiftButtons(StepInput& input) const;
    void MoveFlap(Wing& wing, bool button, bool allowed, double throttleInput, double brakeInput);
    void DriveInPits(StepInput& input);
    void DriveByItself(StepInput& input);
    void SwapPedalsInReverse(StepInput& input) const;
    void DropForbiddenShifts(StepInput& input) const;
    bool ShiftByHand(const StepInput& input);
    void ShiftAutomatically(const StepInput& input);
    void UpdateLaunchState(StepInput& input);
    bool SlipsAtLaunch() const;
    void HoldLaunch();
    double GetForwardSpeed() const;
    double GetSlideAngle() const;
    void ScaleSteering(StepInput& input);
    void ControlTraction(const StepInput& input);
    void WorkClutch(const StepInput& input, double previous);
    bool IsHeldForStart() const;
    void ApplyBrakes(const StepInput& input);
    void Stabilise(const StepInput& input, std::array<double, 4>& brakes);

    struct PathCache {
        const Waypoint* waypoint = nullptr;
        Vec3d position{};     // of the car when it was found
        int64_t edition = 0;  // of the paths: a changed track is searched anew
    };
    const Waypoint* FindWaypoint(PathCache& cache) const;
    static void KeepMargin(double margin, double& gas, double& braking);
    void ForEachCarAhead(double sideways, double ahead,
                         const std::function<void(double distance, double speed)>& visit) const;
    void FollowPath(StepInput& input);
    void HelpBraking(int level, double recommended, const Waypoint& waypoint);
    double FindSpeedToEdge(const Waypoint& start) const;
    double FindStartPlace(Vec3d& target) const;
    void KeepStartSpeed(double limit);
    void HelpSteering(const StepInput& input, const Vec3d& target);
    double DriveThroughPits(StepInput& input, double pathOffset);
    struct StallPlace {
        double distance, side;    // m ahead of the car, and to the right of the path
        double closingSpeed;      // m/s
        double GetShift() const;  // m to the right of the path, where the car should be now
    };
    StallPlace FindStall(double pathOffset) const;
    void LeavePits(const StepInput& input, bool exitClosed, double& gas, double& braking) const;
    void RecoverFromSpin(const StepInput& input);

    // --- the step ---------------------------------------------------------------------------------
    void TakeDevelopmentKeys();
    void StepMidpoint(bool adaptive);
    void StepSixTimes(double targetTime);
    void StageSemiImplicit(double step);
    void StageMidpointPredict(double step);
    double StageMidpointCorrect(double step);
    void RestoreWheelStates();
    void RestoreStepStart();
    void GuardUprights();
    std::optional<Vec3d> FindPulledApartJoint(const HighDetailWheel& wheel) const;
    bool IsStateFinite();
    void KeepGoodState();
    void ReturnToLastGoodState();
    void UpdatePickup(HighDetailWheel& wheel);
    void CaptureContactDisplays();

    bool CheckPhysicsFiles(const GarageSetup& setup, const VehicleDefinition& definition);
    void MoveChassis(const Vec3d& position, const Vec3d& angles);

    // === state ====================================================================================
    VehicleSlot* owner = nullptr;
    double simTime = 0, stepLength = 0;
    struct GoodBody {
        Vec3d position;
        Matrix33d orientation;
    };
    std::vector<GoodBody> goodBodies;  // after the last step that went well
    std::vector<double> goodCondition;
    bool badStateReported = false;
    int64_t substepDebt = 0;  // how far it has lately needed more than its share of them
    bool stiffnessReported = false;
    // Temperatures, wear and fuel: what lasts from step to step besides the motion.
    template <class Function>
    void ForEachConditionValue(Function function);

    // --- controls ---------------------------------------------------------------------------------
    double steering = 0, throttle = 0, brake = 0;  // after the aids: -1 to 1, and 0 to 1
    double clutchA = 0, clutchB = 0;               // what opens it: the aids, and the driver
    double unfilteredSteering = 0, unfilteredThrottle = 0, unfilteredBrake = 0, unfilteredClutch = 0;
    struct SteeringLock {
        double set = 0, maximum = 0, inverseMaximum = 0;  // rad
        double current = 0, fraction = 0;                 // by speed; fraction of the maximum
        std::array<double, 2> rackTravel{};               // m at full lock, left and right
    } steeringLock;
    double stabilitySteerFactor = 0;
    std::array<uint8_t, aidCount> aids{};  // levels
    int aidMode = 0;                       // bit 0 automatic lift, bit 1 automatic blip
    double speedSensitiveSteering = 0;     // 0 to 1
    int holdState = 0;                     // 1 held for the launch, 2 by the pit crew
    int launchState = 0;                   // 1 armed, 2 launching
    double throttleCut = 0;
    const VehicleControls* otherControls = nullptr;
    int lastShift = 0;  // of the previous step: a button counts when it goes down
    bool lastNeutral = false, lastLaunchButton = false;
    double lastClutch = 0;
    double reverseHold = 0;  // s that the pedal was held for the other direction
    bool autopitActive = false;
    PathCache pathWaypoint, recoveryWaypoint;
    std::unique_ptr<InputHistory> ownedHistory;         // made by the thread that draws it
    std::atomic<InputHistory*> inputHistory = nullptr;  // and then filled by the steps
    Vec3d aidForce, aidTorque;                          // on the chassis, of the driver aids
    bool specialControl = false;
    double wetGripFactor = 0;
    struct AidTuning {
        double autoUpshiftGrip = 0, autoDownshiftGrip = 0;
        std::array<double, 2> tractionControlGrip{}, absGrip{};
        std::array<double, 3> tractionControlLevels{};  // low, medium, high
        std::array<double, 2> absLevels{};
        bool absOnFourWheels = false;
        std::array<std::array<double, 4>, aidCount> penalties{};  // kg, by level
    } aidTuning;

    // --- the articulated model --------------------------------------------------------------------
    pmModel model;
    pmModelBody* chassis = nullptr;
    pmModelBody* rearAxle = nullptr;  // of a rigid axle
    pmModelBody* fuelTank = nullptr;
    pmModelBody* headBody = nullptr;
    HeadModel head;
    struct SavedForce {
        Vec3d force, torque;
    };
    std::vector<SavedForce> savedForces;  // of each body, at the start of a midpoint step
    struct SteeringBar {
        pmModelBar* bar = nullptr;
        double restLength = 0;  // m
    };
    std::array<SteeringBar, 2> steeringBars;  // left, right
    // What a steering bar pushes with, in N.
    double GetSteeringBarForce(int side) const;
    std::array<HighDetailWheel, 4> wheels;

    // --- chassis ----------------------------------------------------------------------------------
    // From the chassis' centre of mass, in its frame: to that of the whole car, and to the graphics' origin.
    Vec3d referencePoint, bodyOrigin;
    double cgHeight = 0;  // m above the reference height
    double trackBarHeight = 0;
    double wedge = 0, wedgePushrodRate = 0;  // m of pushrod per unit of wedge
    double steeringTorque = 0, steeringScale = 0, steeringRatio = 0;
    std::array<AntiSwayBar, 2> antiSway;  // front, rear
    std::array<SpringDamperUnit, 2> thirdSprings;
    bool hasThirdSprings = false;
    Vec3d collisionForce, collisionTorque;

    // --- the floor's contact with the ground ------------------------------------------------------
    static constexpr int undertrayCount = 12;
    struct UndertrayPoint {
        Vec3d place;                               // chassis frame
        const TerrainMaterial* surface = nullptr;  // none: no ground below
        double height = 0, restHeight = 0;         // m above the ground
    };
    std::array<UndertrayPoint, undertrayCount> undertray;
    double undertrayStiffness = 0, undertrayDamping = 0, undertrayFriction = 0;  // the first two negative
    bool anchored = false;
    std::array<Vec3d, 4> anchorPoints;

    // --- aerodynamics -----------------------------------------------------------------------------
    struct Wing {
        bool present = false;
        AeroBody body;
        AeroYawCurve yaw;
        Vec3d centre;
        double draftLiftMult = 0;
        // Coefficients by the setting. Damage raises the constant terms.
        Quadratic lift{}, drag{};
        double baseLift = 0, baseDrag = 0;  // the constant terms of an undamaged wing
        double setting = 0, currentLift = 0, currentDrag = 0;
        // The driver's flap: 0 closed, 1 open. Open it adds the first value and scales by the second.
        double flap = 0;
        std::array<double, 2> flapLift{}, flapDrag{};
        double openLiftOffset = 0, openDragOffset = 0;
        double flapMinThrottle = 0, flapMaxBrake = 0;
        double flapOpenRate = 0, flapCloseRate = 0;  // 1/s
        bool flapRequested = false, flapButton = false;

        void Setup(const WingDefinition& definition);
        void ApplySetting(double value);
        double Lift() const;
        double Drag() const;
        void Damage(double amount);
        void Repair();
    };
    Wing frontWing, rearWing;
    std::array<double, 3> frontWingGroundEffect{};  // with the height's root, the height and its square
    double frontWingHeight = 0, frontWingMaxHeight = 0, defaultFrontWingHeight = 0;  // m
    std::array<AeroElement, 2> fenders;                                              // left, right
    struct Body {
        AeroBody body;
        Vec3d centre;
        double drag = 0, lift = 0, undamagedDrag = 0, undamagedLift = 0;  // without the radiator
        double dragPerHeight = 0, dragPerDifference = 0, maxHeight = 0;
        double radiatorDrag = 0, radiatorLift = 0;
        double currentDrag = 0;
        double draftBalance = 0, draftLiftMult = 0;
    } bodyAero;
    double radiatorSetting = 0;
    struct Diffuser {
        DiffuserDefinition definition;  // its constant term grows with damage
        AeroYawCurve yaw;
        Vec3d centre;
        double undamagedBase = 0;
        // Coefficient, negative for downforce, at heights of the floor.
        double Lift(double front, double rear, double mean) const;
        double LimitFront(double height) const;
        double LimitRear(double height) const { return std::min(height, definition.secondLimit); }
        void Damage(double amount);
    } diffuser;
    struct AeroReadout {
        double frontWingHeight = 0, frontRideHeight = 0, rearRideHeight = 0;
        double drag = 0, frontDownforce = 0, rearDownforce = 0;
    };
    std::array<AeroReadout, 8> readouts;
    size_t nextReadout = 0;
    double MeanReadout(double AeroReadout::*value) const;
    // The air's own speed along the car in the chassis frame, as wind and other cars make it.
    struct AirFlow {
        Vec3d base, slope;
        Vec3d At(double z) const { return base + slope * z; }
    } airFlow;
    Vec3d ramPoint;
    double ramDraftMult = 0, ramSpeed = 0;

    // --- fuel -------------------------------------------------------------------------------------
    double fuel = 0, fuelDensity = 0;                      // l, kg/l
    double fuelConsumption = 0, fuelConsumptionScale = 0;  // the scale is for one step
    Vec3d fuelTankPoint;                                   // chassis frame
    double fuelTankSpring = 0, fuelTankDamping = 0;

    // --- brakes -----------------------------------------------------------------------------------
    double brakePressure = 0, rearBrakeBias = 0;
    double frontHandbrakePressure = 0, rearHandbrakePressure = 0;
    double frontHandbrake = 0, rearHandbrake = 0;                // inputs
    double frontHandbrakeRelease = 2, rearHandbrakeRelease = 2;  // of the centre differential
    GarageParameter brakeBiasSetting;
    bool onboardBrakeBias = false;

    // --- tyres ------------------------------------------------------------------------------------
    const TireBrand* tireBrand = nullptr;
    int frontCompound = 0, rearCompound = 0;
    const TireCompound* GetCompound(int wheel) const;

    // --- engine -----------------------------------------------------------------------------------
    HighDetailEngineCurve torqueCurve;
    std::unique_ptr<EngineTorqueTable> engineConditions;  // of engines with reference conditions
    double engineFuel = 0;                                // that such an engine burns at present
    double engineSpeed = 0, engineTorque = 0, inverseEngineInertia = 0;
    double engineBrakingMap = 0;
    double idleLow = 0, idleHigh = 0, inverseIdleSpan = 0, idleThrottle = 0;
    double revLimit = 0, limiterLow = 0, limiterHigh = 0, hardCutTime = 0, hardCutTimer = 0, clampSpeed = 0;
    bool speedLimiterFitted = false, speedLimiterOn = false, limiterReminderShown = false;
    bool engineRunning = false, onboardStarter = false;
    double starterTime = 0, starterThreshold = 0;
    std::array<double, 3> starterTiming{};
    GarageParameter boostSetting;
    bool boostAvailable = false;
    int boostLevel = -1;  // the applied one
    double boostTorque = 0, boostPower = 0;
    double boostRevStep = 0, boostFuelFactor = 0, boostWearFactor = 0;
    double ramFuelFactor = 0, ramWearFactor = 0;
    double fuelFeed = 1;
    double launchEfficiency = 0;
    int launchVariables = 0;
    double launchLow = 0, launchHigh = 0;

    // --- engine condition -------------------------------------------------------------------------
    double oilTemperature = 0, waterTemperature = 0, oilLimit = 0, oilGauge = 0;
    double combustionHeat = 0, engineSpeedHeat = 0, oilMinimumCooling = 0;
    std::array<double, 2> oilWaterHeatTransfer{};
    double waterMinimumCooling = 0, radiatorCooling = 0, radiatorDraft = 0;
    std::array<double, 2> radiatorCoolingTerms{};  // constant, and with the setting
    double engineLife = 0, extraWear = 0;
    double wearSpeed = 0, wearSpeedScale = 0, wearTemperature = 0, wearTemperatureScale = 0;
    std::array<double, 3> failureEffects{};

    // --- drivetrain -------------------------------------------------------------------------------
    int driveLayout = 0;  // VehicleDefinition::Drive
    double drivelineSpeed = 0, inverseDrivelineInertia = 0, clutchTorque = 0, clutchFriction = 0;
    double clutchEngageRate = 0, baulkTorque = 0;
    std::array<double, 2> clutchEngineSpeeds{};
    double savedEngineSpeed = 0, savedDrivelineSpeed = 0;
    double wheelDriveTorque = 0, gearboxTorque = 0;
    double finalDrive = 0, inverseFinalDrive = 0;
    std::array<double, 10> gearRatios{};  // reverse, then the forward gears
    std::array<double, 10> downshiftSpeeds{};
    double upshiftSpeed = 0;
    int forwardGears = 0, currentGear = 0, targetGear = 0;
    bool reverseAllowed = false, neutralAllowed = false;
    int shiftDirection = 0;  // 1 up, -1 down, 0 none
    double shiftTimer = 0;
    double upshiftDelay = 0, downshiftDelay = 0, upshiftClutchTime = 0, downshiftClutchTime = 0;
    double liftThrottle = 0, blipThrottle = 0;
    bool semiAutomatic = false, manualOverride = false;
    struct GearRequest {
        int gear = 0, code = 0;  // `ShiftCode`
        double time = 0;
    } lastGearRequest;
    struct Differential {
        double pump = 0, power = 0, coast = 0, preload = 0, rearSplit = 0;
        std::array<double, 3> pumpEffect{}, powerEffect{}, coastEffect{},
            preloadEffect{};  // four-wheel drive
    } differential;

    int editorMode = 0;
};
