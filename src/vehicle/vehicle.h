// A slot's vehicle: whatever moves it, its state as the rest of the game sees it, and what the game may do
// with it. Under local physics the orders go to its physics model, else to its simplified one.
//
// The simulation thread changes it; the main thread may read its pose, and does the rest under the step lock.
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
    // Always there: without a physics model one that does nothing.
    std::unique_ptr<AdvancedVehicleModelBase> model;
    bool hasPhysicsModel = false;
    std::unique_ptr<GarageSetup> setup;  // of a loaded vehicle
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

    // What the graphics are made of, in their own axes; they set it when they are loaded.
    struct GraphicsLayout {
        std::array<Vec3, 4> wheels;         // front left, front right, rear left, rear right
        float bodyLeft = 0, bodyRight = 0;  // x of the body's sides
        float bodyBottom = 0, bodyTop = 0;  // y
        float bodyFront = 0, bodyRear = 0;  // z
        Vec3 eyePoint;
    } graphicsLayout;
    Vec3 bodyOrigin;  // of the graphics, from the centre of mass; loading sets it

    Vec3 windFront, windRear, wind;  // the air's own speed at both ends of the car and their mean, m/s
    Vec3 pushForce, pushPoint;       // N and m in the world: pushed from outside, for one step at a time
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
    void LinkSlot(VehicleSlot& owner);  // also for its graphics and sound
    // With `transferState` a physics model that takes over during the run goes on where the vehicle is.
    void SetControlMode(int32_t newMode, bool transferState = false);
    // After the mode has been set and the graphics are there. False, with the engine error set, when its
    // files give no car. Other than at a restart of the session, its driver now goes out: on the tyres that
    // the rules may hold him to.
    [[nodiscard]] bool Load(bool restart);
    // Ends what loading brought: the setup, the engine and the whole `VehicleState`. The control mode stays,
    // and so does the model's object; a car under local physics has its model let go of its data.
    void Unload();
    bool IsLoaded() const { return setup != nullptr; }
    void BuildCollisionBody();
    void ClearCollisionBody();
    void SetUpCollisionBody();  // its parts' places and its extents, once both shapes and vehicle are there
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
    void ApplyRemoteState(const LocationState& state, int32_t newGear);  // already brought to the present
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
    // `recompute`: the performance tables. -1 leaves the tyres of an axle on.
    void SetTyreCompound(int wheel, int newCompound, bool recompute, bool notifyModel);
    void SetTyreCompounds(int front, int rear, bool recompute, bool notifyModel);
    bool NeedsTyreChange(int wheel) const;
    void SetHold(bool hold);
    void HoldAtStart();  // with its brakes until the driver wants to go, when the player likes that
    void SetJackLift(const std::array<float, 4>& heights);  // m; all 0 lowers it
    void SetPitLimiter(bool on);
    bool IsSpeedLimiterOn() const;
    void SetModelSetting(int kind, double value);                  // GarageSetup::General
    void SetModelWheelSetting(int wheel, int kind, double value);  // GarageSetup::OfWheel
    float GetModelEngineValue() const;                             // N m at the steering wheel

    // --- where it is ------------------------------------------------------------------------------
    // The reference point lies on the ground below the body's nose; grid, pit and garage places are its.
    struct Pose {
        Vec3 position, angles;
    };
    Vec3 GetReferenceOffset() const;  // vehicle's axes
    Pose GetReferencePose() const { return {GetReferencePosition(), angles}; }
    Vec3 GetReferencePosition() const { return orientation * GetReferenceOffset() + position; }
    Vec3 GetWorldVelocity() const { return velocity; }
    // Places it; `drop`: onto the ground below.
    void SetReferencePose(const Vec3& newAngles, const Vec3& reference, bool drop);
    Vec3 GetPositionForReference(const Vec3& atAngles, const Vec3& reference) const;
    Pose GetWheelbaseCentre() const;  // the middle of the body
    const Waypoint* GetNearestWaypoint() const { return GetNearestWaypointAt(position); }
    const Waypoint* GetNearestWaypointAt(const Vec3& point) const;
    float GetTrackDistance() const;      // m, within one lap
    float GetLapDistance() const;        // beyond the lap while scoring has it on the line's other side
    float GetLapTimeAtPosition() const;  // s of the path's lap, likewise
    float GetHeadingCosine() const;      // 1 going ahead, -1 backwards, 0 at rest
    bool IsInGarage() const;
    bool IsOnPitLane() const;
    bool IsOffPath() const;
    std::optional<float> QueryRideHeight(const Vec3& point);
    // When the body, as it moves, was that deep (m) less in something that it touches at the world point.
    double GetContactStep(const Vec3& point, const Vec3& normal, float depth) const;
    struct Wrench {
        Vec3 force, torque;
    };
    Wrench ComputeRightingImpulse(bool toWorld) const;  // while `flipDirection` is not 0
    Vec3 GetRightingPoint() const;                      // where it acts, in the vehicle's axes
    void ReturnToGarageAlongPitLane();

    // --- what it can do ---------------------------------------------------------------------------
    // Gravity is lateral, vertical (-9.81 on level ground) and longitudinal; curvatures in 1/m.
    void ComputePerformanceTables(bool nominal = false);
    void ScalePerformance(float strength);
    struct Drive {
        float acceleration = 0;  // m/s2
        float fraction = 1;      // of the tyres' grip that the engine uses
        float targetSpeed = 0;   // rad/s of the engine times its throttle: serves as its rate of fuel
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
    float GetRoadGrip(const RoadState& road) const;   // of the tyres that it has on, 1 on a bare dry road
    float GetGripAt(const Waypoint& waypoint) const;  // with the road's own

    // --- collisions and damage --------------------------------------------------------------------
    struct Sphere {
        Vec3 centre;
        float radius = 0;
    };
    void ClearCollisionForce();        // of its physics model
    Sphere UpdateCollisionGeometry();  // brings body and shapes up to the vehicle; a sphere around their way
    void SyncCollisionBody();
    void PrepareForImpulses();  // once the bodies have been moved out of each other
    // One contact's impulse (N s), both in the collision body's axes.
    void AddCollisionImpulse(const Vec3& point, const Vec3& impulse);
    void ApplyCollisionDamage();  // of the pass's impulses
    void ApplyCollisionResult();  // takes the body's pose and motion back when it was touched
    void DetachPart(int part);    // nothing unless it is on
    void ReattachPart(int part);
    bool IsPartOff(size_t part) const { return partStates[part] == partOff; }
    enum class Zone { front, middle, rear };
    void AddBodyDamage(float amount);  // 0 to 1
    void DamageZone(Zone zone, float amount);
    void DamageEngine();
    void Repair(bool full);  // full: also its wheels
    float GetAeroDamage() const;
    float HasMechanicalDamage() const;           // 0 none, up to 1 for a lost wheel
    void SetFailureReason(FailureReason why);    // unless it already has one
    void ClearFailureReason(FailureReason why);  // when it is this one
    void ReportModelStatus();                    // which driver aids are in use

    // --- what is seen and heard of it -------------------------------------------------------------
    void FillFrameState();                    // under the frame-state lock
    void FillWheelEffects();                  // likewise
    void CollectSurfaceEffects(bool viewed);  // likewise: the sound cues
    void FillPluginTelemetry(PluginTelemetry& record) const;
    void PostTerrainEvent();  // what its wheels stand on, for other instances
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
    void UpdateDrivenWheelSpeed();  // after the wheels' spin has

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
