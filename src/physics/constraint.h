// Constraints between the bodies of the constraint library: joints, springs, motors, shafts, contacts.
//
// A constraint is made by its type, bound to its bodies, and then configured through numbered parameters, as
// files and the physics editor have them. In each step, after the bodies' IntegrateVelocity: PrepareRows of
// all, IterateMotion of all several times; after IntegratePosition: IterateLocation of all several times.
//
// Signs: an error says where body A is, or how far it is turned, as seen from body B; that of a `RotJoint`
// alone says how far B is turned from A. A positive impulse pushes A along its part of the row and B the
// other way: it makes a bar longer. So the maximum force limits pushing, the minimum pulling.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "physics/rigidbody.h"

namespace pTavik {

// Each iteration corrects more than needed, to converge sooner.
inline constexpr double overRelaxation = 1.125;

// One direction in which a constraint holds its bodies. It wants speed + softness x impulse = bias, with the
// impulse kept between its bounds.
struct pmRow {
    struct Part {
        pmPointMass* body = nullptr;
        pmRigidBody* rigid = nullptr;  // `body` again, or null if it cannot turn
        Vec3d linear, angular;
    };
    std::array<Part, 4> parts;
    int partCount = 0;

    double error = 0, bias = 0, softness = 0, errorRate = 0, massFactor = 0;
    double lower = 0, upper = 0, impulse = 0;  // N s or N m s
    bool on = false;
    bool measured = true;  // the row has an error to correct, not only a speed
    int limitState = 0;    // bits: 1 it may push, 2 it may pull

    double Speed() const;
    double InverseMass() const;        // what an impulse of 1 adds to the speed
    void Apply(double impulseChange);  // changes the bodies' velocities and momenta
    void Move(double distance) const;  // shifts and turns the bodies
};

class pmBaseConstraint {
  public:
    static constexpr int typeCount = 25;  // `Create` makes types 0 to 24; 25 is the contact

    // Numbers of the scalar parameters. One that has a value for each of three rows takes three numbers:
    // SpringRate 3, 4 and 5.
    enum Scalar {
        Type = 0,
        StepLength = 1,
        SpringStability = 2,
        SpringRate = 3,
        DamperRate = 6,
        Ratio = 9,
        Weight = 10,
        Motor = 11,
        MinForceOrTorque = 14,
        MaxForceOrTorque = 17,
        AccumImpulse = 20,
        MinError = 23,
        MaxError = 26,
        CurrentError = 29,
        AutoError = 32,
        Contacting = 35,
        Breakability = 36,
        IsoBreakLimit = 39,
        LocationSolving = 40,
        AngleA = 41,
        AngleB = 42,
        AngleC = 43,
        Counter = 44,
        scalarCount
    };
    enum Vector { LocalAxisA = 0, LocalAxisB = 3, LocalOffsetA = 4, LocalOffsetB, LocalOffsetC, vectorCount };

    std::string name;

    virtual ~pmBaseConstraint() = default;
    void SetName(std::string_view text) { name = text; }

    // A new unbound constraint of type 0 to 24, else none.
    static std::unique_ptr<pmBaseConstraint> Create(int type);
    static int FindType(std::string_view typeName);  // -1: there is none
    static std::string_view GetTypeName(int type);   // "Invalid" beyond 24
    virtual int GetType() const { return -1; }

    // Each type takes one combination of bodies and refuses the others with false. Binding sets every
    // parameter to its default. The step is in seconds.
    virtual bool BindFourBodies(pmRigidBody&, pmRigidBody&, pmRigidBody&, pmRigidBody&, double /*step*/) {
        return false;
    }
    virtual bool BindThreeBodies(pmRigidBody&, pmRigidBody&, pmRigidBody&, double /*step*/) { return false; }
    virtual bool BindPointPoint(pmPointMass&, pmPointMass&, double /*step*/) { return false; }
    virtual bool BindRigidPoint(pmRigidBody&, pmPointMass&, double /*step*/) { return false; }
    virtual bool BindRigidRigid(pmRigidBody&, pmRigidBody&, double /*step*/) { return false; }

    virtual std::span<pmRow> GetRows() { return {}; }

    // For a parameter that the type doesn't have, the setters return false and the getters nothing. The
    // setters also refuse values that are not numbers.
    virtual bool SetOriOffset(const Matrix33d&) { return false; }
    virtual std::optional<Matrix33d> GetOriOffset() const { return {}; }
    struct Axis {
        int sign = 1, index = 2;  // index: 0 x, 1 y, 2 z
    };
    virtual bool SetAxis(bool /*input*/, Axis) { return false; }
    virtual std::optional<Axis> GetAxis(bool /*input*/) const { return {}; }
    virtual bool SetScalarParam(int /*number*/, double) { return false; }
    virtual std::optional<double> GetScalarParam(int /*number*/) const { return {}; }
    virtual bool SetVectorParam(int /*number*/, const Vec3d&) { return false; }
    virtual std::optional<Vec3d> GetVectorParam(int /*number*/) const { return {}; }

    // The bound bodies by their roles. A body that can turn comes from the `Rigid` function, a mere point
    // mass from the `Point` function.
    virtual pmRigidBody* GetBodyARigid() const { return nullptr; }
    virtual pmPointMass* GetBodyAPoint() const { return nullptr; }
    virtual pmRigidBody* GetBodyBRigid() const { return nullptr; }
    virtual pmPointMass* GetBodyBPoint() const { return nullptr; }
    virtual pmRigidBody* GetBodyC() const { return nullptr; }
    virtual pmRigidBody* GetBodyD() const { return nullptr; }

    virtual void PrepareRows() {}  // once a step; starts from the last step's impulses
    virtual void IterateMotion() {}
    virtual void IterateLocation() {}
};

// Stability factors are kept in one byte, in which 15 stands for a factor of 1.
[[nodiscard]] uint8_t QuantizeSqrtByte(double value);
[[nodiscard]] inline double DequantizeSqrtByte(uint8_t code) { return (code + 1.0) * (code + 1.0) / 256; }

}  // namespace pTavik
