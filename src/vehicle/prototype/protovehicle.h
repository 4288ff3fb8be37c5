// The multibody prototype: a car that its physics file describes body by body and constraint by constraint.
// The model adds only gravity, a point contact under each wheel, an engine, brakes and steering, and finds
// where they act by name. It has no gears, fuel, tyre data or damage, and collisions do not push it.
#pragma once

#include <array>
#include <memory>
#include <string_view>
#include <vector>

#include "physics/constraintsystem.h"
#include "physics/subsystem.h"
#include "vehicle/advancedvehiclemodelbase.h"

struct VehicleControls;

// Whether a car's physics file describes a prototype, body by body.
[[nodiscard]] bool DescribesProtoVehicle(std::string_view physicsFile);

class ProtoVehicle final : public AdvancedVehicleModelBase {
  public:
    static constexpr int32_t physicsType = 1;  // `physicsType` of a slot with a prototype car

    // A description that lacks one of the named parts is refused: the model stays empty, and has no slot.
    void Load(VehicleSlot& owner) override;
    void Release() override;
    VehicleSlot* GetSlot() const override { return slot; }

    void Place(const Vec3d& position, const Vec3d& angles) override;
    void StopMotion() override;
    void SetVelocity(const Vec3d& velocity, const Vec3d& angularVelocity = {}) override;
    void Step(double targetTime, bool adaptive) override;
    double GetTimeStep() const override { return subStepLength; }
    void SetSimTime(double time) override { modelTime = time; }

    WheelPose GetWheelPose(int wheel) const override;  // its `spin` is the wheel's speed upwards, m/s
    const Vec3d& GetReferencePoint() const override { return referenceOffset; }
    Vec3d GetReferencePointWorld() const override;
    const Matrix33d& GetOrientation() const override { return Chassis().orientation; }
    const Vec3d& GetVelocity() const override;  // of the reference point
    const Vec3d& GetAngularVelocity() const override { return Chassis().angularVelocity; }

  private:
    using Body = pTavik::pmRigidBody;
    using Constraint = pTavik::pmBaseConstraint;
    static constexpr Vec3d referenceOffset{0, -0.05, -1.05};  // m, from the chassis body

    // Reads the car from its file. `fileName` may be a copy of the car's own file, with upgrades.
    // Messages name the own file.
    bool Read(std::string_view fileName, std::string_view ownFile);
    bool FindParts(std::string_view fileName);
    Body* FindBody(std::string_view name) const;
    Constraint* FindConstraint(std::string_view name) const;

    const Body& Chassis() const { return parts.chassis ? *parts.chassis : staticWorld; }
    void SubStep();
    void ApplyForces();
    void ApplyControls(const VehicleControls& controls);
    void RecoverFromFlyingApart();

    VehicleSlot* slot = nullptr;
    pTavik::pmSystemParameters parameters;
    uint32_t subStepCount = 0;
    double subStepLength = 0, modelTime = 0;  // s

    Body staticWorld = pTavik::MakeStaticBody();  // holds the ends of constraints that name no body
    std::vector<std::unique_ptr<Body>> bodies;
    std::vector<std::unique_ptr<Constraint>> constraints;
    std::vector<std::unique_ptr<pTavik::pmSubsystem>> subsystems;

    struct Corner {
        Body *wheel = nullptr, *hub = nullptr;  // without a hub, both are the wheel
        Constraint* hinge = nullptr;            // the brake acts on it
    };
    struct NamedParts {
        Body* chassis = nullptr;
        std::array<Corner, 4> corners;
        Constraint *crankshaft = nullptr, *rack = nullptr;
    } parts;

    std::vector<Body> lastPlaced;  // the bodies as they were last placed
    bool hasFlownApart = false;
    mutable Vec3d referenceVelocity;
};
