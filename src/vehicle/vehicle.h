// A slot's vehicle: whatever moves it, its state as the rest of the game sees it.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <mutex>

#include "vehicle/framestate.h"
#include "vehicle/vehiclestate.h"

class GarageSetup;
struct VehicleCollision;
class VehicleGraphics;
class VehicleSlot;
class VehicleSound;

// A driver-visible reason for which a vehicle fails.
enum class FailureReason : int32_t { none = 0, engine = 1, suspension = 4, brakes = 5, fuel = 9 };

class Vehicle : public VehicleState {
  public:
    Vehicle();
    ~Vehicle();

    void LinkSlot(VehicleSlot& owner);  // also for its graphics and sound
    // Ends what loading brought: the setup, the engine and the whole `VehicleState`. The control mode stays,
    // and so does the model's object; a car under local physics has its model let go of its data.
    void Unload();

    VehicleSlot* slot = nullptr;
    int32_t controlMode = -1;  // `ControlMode` of its slot
    // Always there: without a physics model one that does nothing.
    std::unique_ptr<AdvancedVehicleModelBase> model;
    bool hasPhysicsModel = false;
    std::unique_ptr<GarageSetup> setup;  // of a loaded vehicle

    Vec3 position;  // of the chassis' reference point, world
    Matrix33 orientation;
    Vec3 angles;         // pitch, yaw and roll of the orientation, rad
    float odometer = 0;  // m

    // --- what a physics model goes by -------------------------------------------------------------
    // Where the graphics have their parts, in the vehicle's own axes; set when they are loaded.
    struct GraphicsLayout {
        std::array<Vec3, 4> wheels;         // front left, front right, rear left, rear right
        float bodyLeft = 0, bodyRight = 0;  // x of the body's sides
        float bodyBottom = 0;               // y of its lowest point
        Vec3 eyePoint;
    } graphicsLayout;
    Vec3 bodyOrigin;  // of the graphics, from the centre of mass; the model sets it
    // Parts by number: 0 to 3 the wheels, 4 and 5 the wings, then others. 0 on, 1 off, 2 not there.
    std::array<uint8_t, 18> partStates{};
    std::array<bool, 4> brakeFailed{};
    Vec3 windFront, windRear;  // the air's own speed at both ends of the car, m/s in the world
    Vec3 pushForce;            // N in the world: pushed from outside, for one step at a time
    struct Scrape {            // sparks of the floor on the ground
        float intensity = 0, size = 0;
        Vec3 point;  // chassis frame
    } scrape;
    // Places that give off particles: 12 of the simplified motion, 4 of the physics model's tyres.
    struct Emitter {
        uint8_t state = 0, counter = 0;
        Vec3 position;
    };
    std::array<Emitter, 16> effectEmitters;

    void ReportModelStatus();                    // which driver aids are in use
    void SetFailureReason(FailureReason why);    // unless it already has one
    void ClearFailureReason(FailureReason why);  // when it is this one
    void PostShiftSound(bool up);
    void OnDownshift(int shiftLevel);  // the engine may backfire
    void EmitWheelSparks(int wheel, const Vec3& velocity);
    Vec3 GetReferencePosition() const;  // world
    Vec3 GetWorldVelocity() const;

    // Places it; `drop`: onto the ground below.
    void SetReferencePose(const Vec3& angles, const Vec3& position, bool drop);

    void Repair(bool full);  // full: also its wheels
    std::unique_ptr<VehicleGraphics> graphics;
    std::unique_ptr<VehicleSound> sound;

    // --- the collision pass, simulation thread -----------------------------------------------------
    std::unique_ptr<VehicleCollision> collision;  // always there
    struct Sphere {
        Vec3 centre;
        float radius = 0;
    };
    void ClearCollisionForce();        // of its physics model
    Sphere UpdateCollisionGeometry();  // brings body and shapes up to the vehicle; a sphere around their way
    // One contact's impulse (N s), both in the collision body's axes.
    void AddCollisionImpulse(const Vec3& point, const Vec3& impulse);
    void ApplyCollisionDamage();  // of the pass's impulses
    void ApplyCollisionResult();  // takes the body's pose and motion back when it was touched
    void DetachPart(int part);    // as in partStates; nothing when it is off

    // Simulation thread.
    void Step(double time);          // to that simulation time, s
    void ReadModelState();           // from the physics model
    void UpdateWearAndFailures();    // every 200th step
    void UpdateRecovery();           // every 40th step; ends with CheckRetirement
    void CheckRetirement();          // once in 0.1 s: its timers count the calls
    void UpdateBrakeTemperatures();  // every 40th step, of vehicles that the AI drives
    void PostTerrainEvent();         // what its wheels stand on, for other instances
    void FillFrameState();           // for the frames; under the frame-state lock
    std::recursive_mutex frameStateLock;
    FrameState frameState;
};
