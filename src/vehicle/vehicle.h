// A slot's vehicle: whatever moves it, its state as the rest of the game sees it, and what the game may do
// with it. Under local physics the orders go to its physics model, else to its simplified one.
//
// The simulation thread changes a vehicle. The main thread may read its pose at any time, and needs the step
// lock for everything else.
//
// Its functions lie in files by what happens:
//   vehicle.cpp, step.cpp, controlhandover.cpp, remotevehicle.cpp: its life, and what moves it
//   placement.cpp, recovery.cpp, returntogarage.cpp, trackposition.cpp: where it is and where it is put
//   collisionbody.cpp, damage.cpp, repair.cpp: collisions and what they leave
//   gearsandengine.cpp, headlights.cpp, pitwork.cpp: what others switch and change on it
//   framestate.cpp, wheeleffects.cpp, soundcues.cpp, plugintelemetry.cpp: what others see, hear and are told
//   simplified/: its simplified model
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>

#include "vehicle/framestate.h"
#include "vehicle/vehiclestate.h"

class GarageSetup;
struct LocationState;
struct PluginTelemetry;
struct RoadState;
struct VehicleCollision;
class VehicleDefinition;
class VehicleGraphics;
class VehicleSlot;
class VehicleSound;

// Why a vehicle fails, as race control counts the reasons.
enum class FailureReason : int32_t {
    none = 0,
    engine = 1,
    gearbox = 2,
    suspension = 4,
    brakes = 5,
    accident = 6,
    fuel = 9
};

class Vehicle : public VehicleState {
  public:
    Vehicle();
    ~Vehicle();

    VehicleSlot* slot = nullptr;
    int32_t controlMode = -1;  // `ControlMode` of its slot
    // Never null: a vehicle without a physics model has one that does nothing.
    std::unique_ptr<AdvancedVehicleModelBase> model;
    bool hasPhysicsModel = false;
    std::unique_ptr<GarageSetup> setup;  // null unless the vehicle is loaded
    std::unique_ptr<VehicleGraphics> graphics;
    std::unique_ptr<VehicleSound> sound;
    std::unique_ptr<VehicleCollision> collision;
    std::recursive_mutex frameStateLock;
    FrameState frameState;

    Vec3 position;  // of the centre of mass, world
    Matrix33 orientation;
    Vec3 angles;         // pitch, yaw and roll of the orientation, rad
    float odometer = 0;  // m

    // Parts by number: the wheels, the wings, then twelve others.
    enum Part { frontWingPart = 4, rearWingPart = 5, firstBodyPart = 6, partCount = 18 };
    enum PartState : uint8_t { partOn = 0, partOff = 1, partAbsent = 2 };
    std::array<uint8_t, partCount> partStates{};
    std::array<bool, 4> brakeFailed{};

    // Measures of the graphics, in their own axes. They are set when the graphics are loaded.
    struct GraphicsLayout {
        std::array<Vec3, 4> wheels;         // front left, front right, rear left, rear right
        float bodyLeft = 0, bodyRight = 0;  // x of the body's sides
        float bodyBottom = 0, bodyTop = 0;  // y
        float bodyFront = 0, bodyRear = 0;  // z
        Vec3 eyePoint;
    } graphicsLayout;
    Vec3 bodyOrigin;  // the graphics' origin, from the centre of mass; set by loading

    Vec3 windFront, windRear, wind;  // the air's own speed at both ends of the car and their mean, m/s
    Vec3 pushForce, pushPoint;       // N and m in the world: a push from outside, for one step only
    struct Scrape {                  // sparks of the floor on the ground
        float intensity = 0, size = 0;
        Vec3 point;  // vehicle's axes
    } scrape;
    // Places that give off particles: 12 of the floor, 4 of the physics model's rims.
    struct Emitter {
        uint8_t state = 0, counter = 0;
        Vec3 velocity;  // of the sparks, world
    };
    std::array<Emitter, 16> effectEmitters;
    bool emittersChanged = false;

    // --- life -------------------------------------------------------------------------------------
    void LinkSlot(VehicleSlot& owner);  // links the vehicle's graphics and sound to the slot as well
    // With `transferState` a physics model that takes over during the run goes on with the vehicle's present
    // motion.
    void SetControlMode(int32_t newMode, bool transferState = false);
    // To be called after the control mode has been set and the graphics are there. False, with the engine
    // error set, when the files give no car. In qualifying and races, unless the session restarts, its tyres
    // are recorded as those on which the driver goes out: the rules may hold him to them.
    [[nodiscard]] bool Load(bool restart);
    // Undoes `Load`: clears the setup, the engine and the whole `VehicleState`. The control mode and the
    // model object stay; under local physics the model releases its data.
    void Unload();
    bool IsLoaded() const { return setup != nullptr; }
    void BuildCollisionBody();
    void ClearCollisionBody();
    void SetUpCollisionBody();  // places its parts and measures it, once shapes and vehicle are there
    void ComputeAIPathSpeeds();

    // --- steps ------------------------------------------------------------------------------------
    void Step(double time);          // to that simulation time, s
    void StepSimplified();           // one tick
    void ReadModelState();           // from the physics model
    void UpdateWearAndFailures();    // every 200th step
    void UpdateRecovery();           // every 40th step; ends with CheckRetirement
    void CheckRetirement();          // once in 0.1 s: its timers count the calls
    void UpdateBrakeTemperatures();  // every 40th step, of vehicles that the AI drives
    void SetWind(const Vec3& front, const Vec3& rear);
    // `state` has been extrapolated to the present.
    void ApplyRemoteState(const LocationState& state, int32_t newGear);
    void ApplyRemoteEngineState(float speed, float newThrottle, float newBrake);
    struct DriveValues {
        float torque, drivenValue;
    };
    DriveValues ComputeRemoteDriveForce(const LocationState& state, bool withTorque) const;

    // --- orders of drivers, race control and pit crew ---------------------------------------------
    void ShiftToGear(int32_t newGear);
    void StartEngine(bool instant);
    void StopEngine();
    void StopMotion();
    void SetForwardSpeed(float speed);
    void SetVelocity(const Vec3& newVelocity);  // wheels, gear and engine follow
    void SetFuel(float litres);
    // `recompute` updates the performance tables. A `front` or `rear` of -1 leaves that axle's tyres on.
    void SetTyreCompound(int wheel, int newCompound, bool recompute, bool notifyModel);
    void SetTyreCompounds(int front, int rear, bool recompute, bool notifyModel);
    bool NeedsTyreChange(int wheel) const;
    void SetHold(bool hold);
    // Holds the car with its brakes until the driver wants to go, if the player has chosen that.
    void HoldAtStart();
    void SetJackLift(const std::array<float, 4>& heights);  // m; all 0 lowers it
    void SetPitLimiter(bool on);
    bool IsSpeedLimiterOn() const;
    void SetModelSetting(int kind, double value);                  // kind: `GarageSetup::General`
    void SetModelWheelSetting(int wheel, int kind, double value);  // kind: `GarageSetup::OfWheel`
    float GetModelEngineValue() const;  // an old name: gives the steering torque that is felt, 1 is full

    // --- where it is ------------------------------------------------------------------------------
    // The reference point lies on the ground below the body's nose. The places on the grid, in the pits and
    // in the garage are given for this point.
    struct Pose {
        Vec3 position, angles;
    };
    Vec3 GetReferenceOffset() const;  // vehicle's axes
    Pose GetReferencePose() const { return {GetReferencePosition(), angles}; }
    Vec3 GetReferencePosition() const { return orientation * GetReferenceOffset() + position; }
    Vec3 GetWorldVelocity() const { return velocity; }
    // Places the vehicle; `drop` lowers it onto the ground below.
    void SetReferencePose(const Vec3& newAngles, const Vec3& reference, bool drop);
    Vec3 GetPositionForReference(const Vec3& atAngles, const Vec3& reference) const;
    Pose GetWheelbaseCentre() const;  // an old name: gives the middle of the body
    const Waypoint* GetNearestWaypoint() const { return GetNearestWaypointAt(position); }
    const Waypoint* GetNearestWaypointAt(const Vec3& point) const;
    float GetTrackDistance() const;  // m, within one lap
    // Distance along the lap in m. Near the line it may be below 0 or above the length of the lap, until
    // scoring has seen the car cross it.
    float GetLapDistance() const;
    // Expected time in s from the finish line to here. Near the line it may be below 0 or above a lap's time,
    // until scoring has seen the car cross it.
    float GetLapTimeAtPosition() const;
    float GetHeadingCosine() const;  // 1 going ahead, -1 backwards, 0 at rest
    bool IsInGarage() const;
    bool IsOnPitLane() const;
    bool IsOffPath() const;
    std::optional<float> QueryRideHeight(const Vec3& point);
    // The simulation time at which the moving body reached a surface that it has since entered by `depth`
    // (m), at the given point in the world.
    double GetContactStep(const Vec3& point, const Vec3& normal, float depth) const;
    struct Wrench {
        Vec3 force, torque;
    };
    Wrench ComputeRightingImpulse(bool toWorld) const;  // while `flipDirection` is not 0
    Vec3 GetRightingPoint() const;                      // where the righting impulse acts, in vehicle's axes
    void ReturnToGarageAlongPitLane();

    // --- what it can do ---------------------------------------------------------------------------
    // The components of `gravity` are lateral, vertical (-9.81 on level ground) and longitudinal; curvatures
    // are in 1/m.
    void ComputePerformanceTables(bool nominal = false);
    void ScalePerformance(float strength);
    struct Drive {
        float acceleration = 0;  // m/s2
        float fraction = 1;      // share of the tyres' grip that the engine uses
        float targetSpeed = 0;   // in fact a measure of fuel use: engine speed (rad/s) times throttle
        float resistance = 0;    // m/s2, positive
    };
    Drive EstimateAccelerationDetailed(float speed, float verticalCurvature, float lateralCurvature,
                                       const Vec3& gravity, float gripFactor) const;
    float EstimateAcceleration(float speed, float verticalCurvature, float lateralCurvature,
                               const Vec3& gravity, float gripFactor) const;
    float EstimateDeceleration(float speed, float verticalCurvature, float lateralCurvature,
                               const Vec3& gravity, float gripFactor) const;
    float EstimateCornerSpeed(const Vec3& gravity, float verticalCurvature, float lateralCurvature,
                              float gripFactor) const;
    float GetHoldSpeedThrottle() const;
    float GetWindDrag() const;  // m/s2 that wind or a wake take off the drag
    float GetLockupBrake() const;
    float GetTractionThrottle() const;
    float GetRoadGrip(const RoadState& road) const;   // of the fitted tyres, 1 on a bare dry road
    float GetGripAt(const Waypoint& waypoint) const;  // `GetRoadGrip` there, times the road's own grip

    // --- collisions and damage --------------------------------------------------------------------
    struct Sphere {
        Vec3 centre;
        float radius = 0;
    };
    void ClearCollisionForce();  // clears the force on the physics model
    // Moves body and shapes to where the vehicle is. Returns a sphere around their way.
    Sphere UpdateCollisionGeometry();
    void SyncCollisionBody();
    void PrepareForImpulses();  // after bodies that overlap have been moved apart
    // Adds the impulse (N s) of one contact. Point and impulse are in the collision body's axes.
    void AddCollisionImpulse(const Vec3& point, const Vec3& impulse);
    void ApplyCollisionDamage();  // by the impulses of this collision pass
    void ApplyCollisionResult();  // takes the body's pose and motion back when it was touched
    void DetachPart(int part);    // does nothing when the part is already off
    void ReattachPart(int part);
    bool IsPartOff(size_t part) const { return partStates[part] == partOff; }
    enum class Zone { front, middle, rear };
    void AddBodyDamage(float amount);  // 0 to 1
    void DamageZone(Zone zone, float amount);
    void DamageEngine();
    void Repair(bool full);  // `full`: repairs the wheels as well
    float GetAeroDamage() const;
    float HasMechanicalDamage() const;           // 0 none, up to 1 for a lost wheel
    void SetFailureReason(FailureReason why);    // does nothing when there is one already
    void ClearFailureReason(FailureReason why);  // does nothing when another one is set
    void ReportModelStatus();                    // tells the slot which driver aids are in use

    // --- what is seen and heard of it -------------------------------------------------------------
    void FillFrameState();                    // under the frame-state lock
    void FillWheelEffects();                  // under the frame-state lock
    void CollectSurfaceEffects(bool viewed);  // under the frame-state lock; fills the sound cues
    void FillPluginTelemetry(PluginTelemetry& record) const;
    void PostTerrainEvent();  // sends the effects at its wheels and exhaust to other players
    void PostShiftSound(bool up);
    void PostBackfireEvent();
    void PostSoundEvent(int priority, float level, uint8_t number, float pitch) const;
    void OnDownshift(int /*shiftLevel*/) { PostBackfireEvent(); }
    void TriggerEmitter(size_t index, const Vec3& sparkVelocity);
    void EmitWheelSparks(int wheel, const Vec3& sparkVelocity);

    // --- of the simplified model ------------------------------------------------------------------
    void SetupSimplifiedModel(const VehicleDefinition& definition);
    void InitFailureTimers(const VehicleDefinition& definition);
    void UpdateKinematicWear();
    void UpdateMass();              // after the fuel has changed
    void UpdateDrivenWheelSpeed();  // after the wheels' spin has changed

  private:
    void StepModel(double time);
    void StepKinematic(double time);
    void StepRemote(double time);
    void UpdateAutoHeadlights();
    void BeginSimplifiedPass();
    void StepGearShift();
    void ApplySimplifiedAeroAndAssist();
    void StepSimplifiedDriveline();
    void StepSimplifiedSuspension();
    void IntegrateSimplified();
};
