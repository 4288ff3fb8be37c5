// The full physics model of the player's car: an articulated body model with springs, tyres, aerodynamics,
// drivetrain, engine and driver aids. One object drives one car; SI units, temperatures in kelvin.
//
// What works by itself is a part with a file of its own: wheels, engine, gearbox, floor, air and so on. The
// car joins them, in files by what happens:
//   load.cpp, layout.cpp, setup.cpp: the car is built from its files
//   driverinput.cpp, steering.cpp, autoclutch.cpp, aids.cpp, trackaids.cpp, autopilot.cpp: from the player's
//     controls to what the car obeys
//   gearshifting.cpp, revlimiterandidle.cpp, speedlimiter.cpp, drivetrain.cpp: from the pedals to the wheels
//   step.cpp, forces.cpp, suspensionforces.cpp, handicap.cpp: one step of the simulation
//   cockpitadjustments.cpp, pitadjustments.cpp, wheeldamage.cpp, damagerecord.cpp, outputs.cpp: what others
//     change, and what they are shown
#pragma once

#include <atomic>
#include <functional>
#include <optional>

#include "foundation/units.h"
#include "vehicle/advancedvehiclemodelbase.h"
#include "vehicle/highdetail/aerodynamics.h"
#include "vehicle/highdetail/chassisparts.h"
#include "vehicle/highdetail/driveraids.h"
#include "vehicle/highdetail/drivetrain.h"
#include "vehicle/highdetail/engine.h"
#include "vehicle/highdetail/enginecondition.h"
#include "vehicle/highdetail/floor.h"
#include "vehicle/highdetail/headmodel.h"
#include "vehicle/highdetail/highdetailwheel.h"
#include "vehicle/vehicle.h"
#include "vehicledata/setup/garagesetup.h"

class InputHistory;
class TireCompound;
struct Waypoint;

class HighDetailVehicle final : public AdvancedVehicleModelBase {
  public:
    HighDetailVehicle();
    ~HighDetailVehicle() override;

    std::string fault;  // why the car could not be built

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
        collisionForce = force, collisionTorque = torque;
    }
    void AddCollisionForceAtPoint(const Vec3d& point, const Vec3d& force) override;
    void MoveBy(const Vec3d& offset, const Matrix33d& rotation) override;
    void ReattachPart(int wheel) override { SetWheelAttached(wheel, true); }
    void DetachPart(int wheel) override { SetWheelAttached(wheel, false); }
    void ApplyDamage1(double amount) override { aero.DamageFront(amount); }
    void ApplyDamage2(double amount) override { aero.DamageMiddle(amount); }
    void ApplyDamage3(double amount) override { aero.DamageRear(amount); }
    void Repair(bool full) override;
    double GetRepairableDamage() const override { return aero.GetRepairableDamage(); }
    double GetSuspensionDamage() const override;
    double GetFrontWingHeight() const override { return aero.GetMean(&AirReadout::frontWingHeight); }
    double GetFrontRideHeight() const override { return aero.GetMean(&AirReadout::frontRideHeight); }
    double GetRearRideHeight() const override { return aero.GetMean(&AirReadout::rearRideHeight); }
    double GetDrag() const override { return aero.GetMean(&AirReadout::drag); }
    double GetFrontDownforce() const override { return aero.GetMean(&AirReadout::frontDownforce); }
    double GetRearDownforce() const override { return aero.GetMean(&AirReadout::rearDownforce); }
    VehicleSlot* GetSlot() const override { return owner; }
    int GetGear() const override { return gearbox.gear; }
    double GetSteering() const override { return steering; }
    double GetThrottle() const override { return throttle; }
    double GetBrake() const override { return brake; }
    double GetClutch() const override { return 1 - (1 - driverClutch) * (1 - gearboxClutch); }
    int GetLaunchControlState() const override { return launch.state; }
    double GetThrottleCut() const override { return throttleCut; }
    double GetEngineTorque() const override { return engine.torque; }
    double GetUnfilteredSteering() const override { return unfilteredSteering; }
    double GetUnfilteredThrottle() const override { return unfilteredThrottle; }
    double GetUnfilteredBrake() const override { return unfilteredBrake; }
    double GetUnfilteredClutch() const override { return unfilteredClutch; }
    double GetDrivelineRPM() const override { return drivetrain.speed * rpmPerRadPerSec; }
    double GetEngineSpeed() const override { return engine.speed; }
    double GetEngineSpeedLimited() const override { return engine.GetSpeedLimited(); }
    double GetFuel() const override { return tank.fuel; }
    double GetSteeringTorque() const override { return steeringGear.torque; }
    double GetForceFeedbackTorque() const override;
    double GetDrivenWheelSpeed() const override { return MeanDrivenSpin() * gearbox.finalDrive; }
    double GetDrivetrainTorque() const override { return drivetrain.meshTorque; }
    double GetWheelSpin(int wheel) const override { return At(wheel).spinRate; }
    double GetTireSlideSpeed(int wheel) const override { return At(wheel).slideSpeed; }
    double GetTireGripLimit(int wheel) const override { return At(wheel).gripLimit; }
    double GetTireGripUsed(int wheel) const override { return At(wheel).gripUsed; }
    double GetBrakeTemperatureKelvin(int wheel) const override { return At(wheel).brakeTemperature; }
    double GetTireLoad(int wheel) const override { return At(wheel).tireLoad; }
    double GetTireWear(int wheel) const override { return At(wheel).tireWear; }
    double GetTireTemperature(int wheel, int zone) const override;
    double GetTireTemperatureMean(int wheel) const override;
    double GetBrakeTemperature(int wheel) const override { return At(wheel).brakeTemperature - celsiusZero; }
    bool IsStarterRunning() const override { return engine.starterTime > engine.starterThreshold; }
    double GetStarterTime() const override { return engine.starterTime; }
    bool IsOilOverheated() const override { return condition.oilTemperature > condition.oilLimit; }
    bool IsEngineBlown() const override { return condition.IsFailed(); }
    double GetEngineFailureEffect1() const override { return condition.failureEffects[0]; }
    double GetEngineFailureEffect2() const override { return condition.failureEffects[1]; }
    double GetEngineFailureEffect3() const override { return condition.failureEffects[2]; }
    double GetOilTemperature() const override { return condition.oilTemperature - celsiusZero; }
    double GetOilGauge() const override { return condition.oilGauge; }
    double GetWaterTemperature() const override { return condition.waterTemperature - celsiusZero; }
    double GetFuelPressure() const override;
    double GetDamageScale() const override { return aero.GetRadiator(); }
    void SetWheelSetupValue(int wheel, int kind, double value) override;
    void SetSetupValue(int kind, double value) override;
    void SetFuel(double litres) override { tank.fuel = litres; }
    void SetTireWear(int wheel, double wear) override { At(wheel).SetWear(wear); }
    void SetTireCompound(int wheel, int compound) override;
    void ToggleSpeedLimiter() override;
    void SetSpeedLimiter(bool on, bool silent) override;
    bool IsSpeedLimiterOn() const override { return pitLimiter.fitted && pitLimiter.on; }
    bool HasSpeedLimiter() const override { return pitLimiter.fitted; }
    bool IsFirstInputFilterHeld() const override { return aero.frontWing.flapRequested; }
    bool IsSecondInputFilterHeld() const override { return aero.rearWing.flapRequested; }
    void AdjustFrontAntiSway(int steps) override;
    void AdjustRearAntiSway(int steps) override;
    void AdjustBrakeBias(int steps) override;
    void AdjustEngineBoost(int steps) override;
    void RequestGear(int gear, int reason) override;
    int GetBrakeBiasSetting() const override { return brakeSystem.biasSetting.chosen; }
    int GetEngineBoostSetting() const override { return engine.boostSetting.chosen; }
    int GetFrontCompound() const override { return frontCompound; }
    int GetRearCompound() const override { return rearCompound; }
    double GetWheelHeight(int wheel) const override;
    WheelPose GetWheelPose(int wheel) const override;
    TireRingPose GetTireRingPose(int wheel) const override;
    void GetTireContactSamples(int wheel, int first, std::span<uint16_t> out) const override;
    double GetSpringTravel(int wheel) const override { return At(wheel).springTravel; }
    double GetSpringSpeed(int wheel) const override { return At(wheel).detached ? 0 : At(wheel).springSpeed; }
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
    void ToggleEngine() override { engine.running = !engine.running; }
    void RequestEngineStart() override;
    bool IsEngineRunning() const override { return engine.running; }
    void StartEngine(bool instant) override { engine.Start(instant); }
    void StopEngine() override { engine.running = false; }
    void BlowEngine() override { condition.Ruin(); }
    void SetVelocity(const Vec3d& velocity, const Vec3d& angularVelocity = {}) override;
    void SetHoldState(int state) override { holdState = state; }
    int GetHoldState() const override { return holdState; }
    void SetAnchors(const std::array<double, 4>& heights) override;
    void SetWheelDamage(int wheel, double amount) override;
    void PunctureTire(int wheel) override { At(wheel).Puncture(); }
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

    // Builds the car from files that were read already. False, with the reason in the trace log, when they do
    // not make a car that can be driven.
    [[nodiscard]] bool Build(const GarageSetup& setup, VehicleDefinition& definition,
                             const Vehicle::GraphicsLayout& graphics);

    const pmModel& GetModel() const { return model; }
    // Drives by these controls in place of the player's devices; null: by the devices again.
    void SetControls(const VehicleControls* controls) { otherControls = controls; }

  private:
    using AirReadout = CarAerodynamics::Readout;

    // === the parts of the car =====================================================================
    VehicleSlot* owner = nullptr;
    double simTime = 0, stepLength = 0;

    pmModel model;  // the bodies, and what ties them together
    pmModelBody* chassis = nullptr;
    pmModelBody* rearAxle = nullptr;  // null without a rigid axle
    pmModelBody* headBody = nullptr;
    HeadModel head;
    std::array<HighDetailWheel, 4> wheels;
    std::array<AntiSwayBar, 2> antiSway;  // front, rear
    std::array<SpringDamperUnit, 2> thirdSprings;
    bool hasThirdSprings = false;
    CarFloor floor;
    CarAerodynamics aero;
    FuelTank tank;
    CarEngine engine;
    EngineCondition condition;
    Vec3d intake;  // the engine's air intake, chassis frame
    double intakeDraftMult = 0;
    CarGearbox gearbox;
    CarDrivetrain drivetrain;
    CarBrakes brakeSystem;
    SteeringGear steeringGear;
    const TireBrand* tireBrand = nullptr;
    int frontCompound = 0, rearCompound = 0;

    // The whole car's centre of mass, and the graphics' origin: both from the chassis' centre of mass, in its
    // frame.
    Vec3d referencePoint, bodyOrigin;
    double cgHeight = 0;  // m above the reference height
    double trackBarHeight = 0;
    double wedge = 0, wedgePushrodRate = 0;  // the setting, and m of pushrod for each unit of it
    Vec3d collisionForce, collisionTorque;

    // --- what the car obeys -----------------------------------------------------------------------
    double steering = 0, throttle = 0, brake = 0;  // after the aids: -1 to 1, and 0 to 1
    double driverClutch = 0, gearboxClutch = 0;    // 1 open: by pedal and aids, and by the gearbox
    double unfilteredSteering = 0, unfilteredThrottle = 0, unfilteredBrake = 0, unfilteredClutch = 0;
    double throttleCut = 0;
    int holdState = notHeld;
    struct {
        bool fitted = false, on = false, reminded = false;
    } pitLimiter;
    struct {
        double efficiency = 0;
        int variables = 0;
        double low = 0, high = 0;
        int state = launchOff;
    } launch;

    // --- driver aids ------------------------------------------------------------------------------
    std::array<uint8_t, aidCount> aids{};  // levels
    AidTuning aidTuning;
    int aidMode = 0;                    // bit 0 automatic lift, bit 1 automatic blip
    double speedSensitiveSteering = 0;  // 0 to 1
    double wetGripFactor = 0;
    Vec3d aidForce, aidTorque;  // on the chassis
    bool specialControl = false, autopitActive = false;
    // Whether this step has told the driver how to be pushed: forces are computed many times in a step.
    bool pushExplained = false;
    struct PathCache {
        const Waypoint* waypoint = nullptr;
        Vec3d position{};     // of the car when the waypoint was found
        int64_t edition = 0;  // of the track's paths: after a change they are searched anew
    } pathWaypoint, recoveryWaypoint;
    double besideLine = 0;  // m to the right of the racing line that full steering help keeps

    const VehicleControls* otherControls = nullptr;
    struct {
        int shift = 0;  // the button that was down: only a new press counts
        int gear = -2;  // where the lever stood; -2: there is none
        bool neutral = false, launchButton = false;
        double clutch = 0;
    } lastInput;
    double reverseHold = 0;                             // s of full braking towards a change of direction
    std::unique_ptr<InputHistory> ownedHistory;         // `inputHistory`'s object, made by the drawing thread
    std::atomic<InputHistory*> inputHistory = nullptr;  // null until the history is drawn; steps fill it
    int editorMode = 0;

    // --- to go back to ----------------------------------------------------------------------------
    struct SavedForce {
        Vec3d force, torque;
    };
    std::vector<SavedForce> savedForces;  // of each body, at the start of a midpoint step
    double savedEngineSpeed = 0, savedDrivelineSpeed = 0;
    struct GoodBody {
        Vec3d position;
        Matrix33d orientation;
    };
    std::vector<GoodBody> goodBodies;  // after the last step that went well
    std::vector<double> goodCondition;
    bool badStateReported = false;
    int64_t substepDebt = 0;  // substeps that the car has lately needed beyond its share
    bool stiffnessReported = false;

    // === what happens to the parts ================================================================
    HighDetailWheel& At(int wheel) { return wheels[size_t(wheel)]; }
    const HighDetailWheel& At(int wheel) const { return wheels[size_t(wheel)]; }

    // --- loading ----------------------------------------------------------------------------------
    bool CheckPhysicsFiles(const GarageSetup& setup, const VehicleDefinition& definition);
    class Layout;  // the work of BuildChassisLayout
    // The world point of a bar's end on that body, as the layout has it; none for an unknown bar.
    Vec3d* FindSuspensionBarPoint(const pmModelBody& body, std::string_view bar);
    void ApplyCaster(const GarageSetup& setup);
    void SetupSteeringGeometry(const GarageSetup& setup, const VehicleDefinition& definition);
    // Turns a point into the chassis frame that the definition gives from the middle of an axle and, in
    // height, from the car's floor.
    Vec3d FromAxle(const Vec3d& point, bool front) const;
    Vec3d AxleCentre(bool front) const;  // between the wheel bodies, chassis frame
    const TireCompound* GetCompound(int wheel) const;
    void SetupTire(int wheel);
    void TransferAntiSway(const GarageSetup& setup, const VehicleDefinition& definition);
    void TransferThirdSprings(const GarageSetup& setup, const VehicleDefinition& definition);
    void TransferFuel(const GarageSetup& setup, const VehicleDefinition& definition);
    void ApplyParcFerme(double fuelCapacity);
    void TransferEngine(const GarageSetup& setup, const VehicleDefinition& definition);
    void ScaleLifetimes(int failureRate);

    // --- changed from outside ---------------------------------------------------------------------
    void MoveChassis(const Vec3d& position, const Vec3d& angles);
    void SetWheelAttached(int wheel, bool attached);
    void ApplyWedge(double value);
    void SetTrackBarHeight(double value);
    void AdjustAntiSway(AntiSwayBar& bar, int steps, std::string_view label, std::string_view notAvailable);

    // --- the step ---------------------------------------------------------------------------------
    void TakeDevelopmentKeys();
    bool UsesSlipCurves() const;  // else the car has rigid-ring tyres
    void StepMidpoint(bool adaptive);
    void StepSixTimes(double targetTime);
    void StageSemiImplicit(double step);
    void StageMidpointPredict(double step);
    double StageMidpointCorrect(double step);
    void RestoreWheelStates();
    void RestoreStepStart();
    void UpdateWheelBodies();
    void GuardUprights();
    std::optional<Vec3d> FindPulledApartJoint(const HighDetailWheel& wheel) const;
    // Calls the function for the fuel, the temperatures, and the state of tyres and brakes. A step that fails
    // must not spoil them for good.
    template <class Function>
    void ForEachConditionValue(Function function);
    bool IsStateFinite();
    void KeepGoodState();
    void ReturnToLastGoodState();

    // --- forces -----------------------------------------------------------------------------------
    void ComputeForces();
    void ApplyTestTorques();
    void ComputeContactForces();
    void ComputeSuspensionForces();
    void ComputeAeroForces();
    void ApplyPushAssist();
    void PushVehicle(float strength);
    void ApplyLevelForces();
    void ApplySpecialControlForces();

    // --- drivetrain, gears and engine -------------------------------------------------------------
    struct Couplings;  // what holds and what slips between wheels, driveline and engine
    double MeanDrivenSpin() const;
    void ApplyDifferentials(Couplings& c, double step) const;
    Couplings PrepareCouplings(double step);
    double SumOfDrivenSpins(const Couplings& c) const;
    double TurnDrivetrain(Couplings& c, double timeLeft);
    void ApplyDrivetrainReactions(const Couplings& c, double share);
    void StepDrivetrain(double step);

    bool AreDrivenWheelsAbove(double value) const;  // compares the share of grip that is left
    void ContinueGearChange(int shiftLevel, bool clutchAid, int flags);
    void ManageEngineAndGearbox(int shiftLevel, int clutchAid, int flags);
    void LimitThrottle(double boost);
    void HoldPitSpeed();
    void RemindOfSpeedLimiter();
    void HoldIdle();
    bool CanStartEngine() const;
    void StartStalledEngine(int shiftLevel);
    void TurnStarter();
    void FeedEngine();
    double SmoothNoise() const;
    double BurnFuel(double speed);
    void UpdateEngineCondition();
    void PostVehicleSound(int sound) const;  // a `SoundSlot`

    // --- driver input and aids --------------------------------------------------------------------
    void ApplyDriverInput();
    void RecordInput(const VehicleControls& controls);
    void MoveFlaps(const VehicleControls& controls);
    void DriveInPits(StepInput& input);
    void DriveByItself(StepInput& input);
    void SwapPedalsInReverse(StepInput& input) const;
    void DropForbiddenShifts(StepInput& input) const;
    bool ObeysLever(const StepInput& input, int gear) const;
    bool ShiftByHand(const StepInput& input);
    bool WaitsWithBrake() const;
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
    void LimitBrakeSlip(const StepInput& input, std::array<double, 4>& brakes) const;
    void Stabilise(const StepInput& input, std::array<double, 4>& brakes);

    // --- aids that know the track -----------------------------------------------------------------
    const Waypoint* FindWaypoint(PathCache& cache) const;
    void ForEachCarAhead(double sideways, double ahead,
                         const std::function<void(double distance, double speed)>& visit) const;
    void FollowPath(StepInput& input);
    void HelpBraking(int level, double recommended, const Waypoint& waypoint);
    double FindSpeedToEdge(const Waypoint& start) const;
    double FindStartPlace(Vec3d& target) const;
    void KeepStartSpeed(double limit);
    void MoveBesideLine(double helped);
    void HelpSteering(const StepInput& input, const Vec3d& target);
    double DriveThroughPits(StepInput& input, double pathOffset);
    struct StallPlace {
        double distance, side;    // m ahead of the car, and to the right of the path
        double closingSpeed;      // m/s
        double GetShift() const;  // m to the right of the path, where the car should be now
    };
    StallPlace FindStall(double pathOffset) const;
    void LeavePits(const StepInput& input, bool exitClosed, AidPedals& pedals) const;
    void RecoverFromSpin(const StepInput& input);
};
