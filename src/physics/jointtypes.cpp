// The types of joints: how their errors and rows follow from the bodies' poses.
//
// Notation: the errors are positions and rotations of body A relative to body B; `RotJoint` alone counts B
// relative to A.
#include "foundation/text.h"
#include "foundation/units.h"
#include "physics/constraintsystem.h"
#include "physics/freerotation.h"
#include "physics/joint.h"

namespace pTavik {

namespace {

template <class... Numbers>
constexpr uint64_t Bits(Numbers... numbers) {
    return ((uint64_t(1) << numbers) | ...);
}
// The bits of a parameter that has a value for each of three rows.
constexpr uint64_t Rows(int first) { return Bits(first, first + 1, first + 2); }

using B = pmBaseConstraint;
// The parameters that the types of joints have. In `iso` all rows share one set, in `aniso` each row has a
// set of its own, and `single` is for joints with only one row.
constexpr uint64_t iso =
    Bits(B::SpringStability, B::SpringRate, B::DamperRate, B::MinForceOrTorque, B::MaxForceOrTorque,
         B::MinError, B::MaxError, B::AutoError, B::Contacting, B::IsoBreakLimit, B::LocationSolving) |
    Rows(B::AccumImpulse) | Rows(B::CurrentError);
// A plunge joint has two rows, so it lacks the parameters of a third.
constexpr uint64_t plunge = iso & ~Bits(B::AccumImpulse + 2, B::CurrentError + 2);
constexpr uint64_t aniso = Bits(B::SpringStability, B::Contacting, B::LocationSolving) | Rows(B::SpringRate) |
                           Rows(B::DamperRate) | Rows(B::Motor) | Rows(B::MinForceOrTorque) |
                           Rows(B::MaxForceOrTorque) | Rows(B::AccumImpulse) | Rows(B::MinError) |
                           Rows(B::MaxError) | Rows(B::CurrentError) | Rows(B::AutoError) |
                           Rows(B::Breakability);
constexpr uint64_t single =
    Bits(B::SpringStability, B::SpringRate, B::DamperRate, B::Motor, B::MinForceOrTorque, B::MaxForceOrTorque,
         B::AccumImpulse, B::MinError, B::MaxError, B::CurrentError, B::AutoError, B::Contacting,
         B::Breakability, B::LocationSolving);
constexpr uint64_t lever = single | Bits(B::Weight);
constexpr uint64_t counted = Bits(B::Counter);
constexpr uint64_t turning = single | Bits(B::AngleA);
constexpr uint64_t gearbox = turning | Bits(B::Ratio, B::AngleB), differential = gearbox | Bits(B::AngleC);

constexpr uint8_t axesOfA = 7, axisOfB = 8, offsetA = 16, offsetB = 32, offsetC = 64;

constexpr JointSpecials fixedOriOffset{.oriOffset = OriOffset::fixed},
    ownOriOffset{.oriOffset = OriOffset::adjustable};

using enum BodyKinds;
constexpr JointType types[] = {
    {"IsoBallJoint_0", pointPoint, 3, true, iso, 0},
    {"IsoBallJoint_1", rigidPoint, 3, true, iso, offsetA},
    {"IsoBallJoint_2", rigidRigid, 3, true, iso, offsetA | offsetB},
    {"AnisoBallJoint_0", rigidPoint, 3, false, aniso, axesOfA},
    {"AnisoBallJoint_1", rigidPoint, 3, false, aniso, axesOfA | offsetA},
    {"AnisoBallJoint_2", rigidRigid, 3, false, aniso, axesOfA | offsetA | offsetB},
    {"IsoPlungeJoint", rigidRigid, 2, true, plunge, axesOfA | offsetA | offsetB},
    {"Bar_0", pointPoint, 1, true, single, 0, {.restError = 1}},
    {"Bar_1", rigidPoint, 1, true, single, offsetA, {.restError = 1}},
    {"Bar_2", rigidRigid, 1, true, single, offsetA | offsetB, {.restError = 1}},
    {"Lever_2", threeRigid, 1, true, lever, offsetA | offsetB | offsetC, {.restError = 1}},
    {"Lever_3", threeRigid, 1, true, lever, offsetA | offsetB | offsetC, {.restError = 1}},
    {"IsoOriJoint_0", rigidRigid, 3, true, iso | counted, 0, fixedOriOffset},
    {"IsoOriJoint_1", rigidRigid, 3, true, iso | counted, 0, ownOriOffset},
    {"AnisoOriJoint_0", rigidRigid, 3, false, aniso | counted, axesOfA, fixedOriOffset},
    {"AnisoOriJoint_1", rigidRigid, 3, false, aniso | counted, axesOfA, ownOriOffset},
    {"AngularHinge", rigidRigid, 3, false, aniso | counted, axesOfA | axisOfB, fixedOriOffset},
    {"ConeTwist", rigidRigid, 3, false, aniso | counted, axesOfA, ownOriOffset},
    {"RotJoint", rigidRigid, 1, true, turning, 0, {.solvesLocation = false}},
    {"RotJoint_X", rigidRigid, 1, true, turning, 0, {.solvesLocation = false}},
    {"RotJoint_Z", rigidRigid, 1, true, turning, 0, {.solvesLocation = false}},
    {"Gearbox", threeRigid, 1, true, gearbox, 0, {.solvesLocation = false}},
    {"Gearbox_Z", threeRigid, 1, true, gearbox, 0, {.solvesLocation = false}},
    {"Differential", fourRigid, 1, true, differential, 0, {.solvesLocation = false}},
    {"Differential_ZX", fourRigid, 1, true, differential, 0, {.solvesLocation = false}},
};
static_assert(std::size(types) == pmBaseConstraint::typeCount);

constexpr Vec3d unit[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

double WrapAngle(double angle) { return std::remainder(angle, 2 * pi); }

// Makes the axis of a hinge or plunge joint the first of three at right angles.
void SetFirstAxis(std::array<Vec3d, 3>& axes, const Vec3d& axis) {
    const Vec3d helper = std::fabs(axis.x) > std::fabs(axis.y) ? unit[1] : unit[0];
    axes[0] = axis;
    axes[2] = Cross(axis, helper).Normalized();
    axes[1] = Cross(axes[2], axis);
}

struct Twist {
    double angle;
    Vec3d normal;  // the angle's rate is the difference of the angular velocities along it
};
// The twist of one shaft against another. Each is given by its axis and by a mark at right angles to it.
// Shafts that meet at an angle run at equal speed, as through a constant-velocity joint.
Twist FindTwist(const Vec3d& p, const Vec3d& pMark, const Vec3d& q, const Vec3d& qMark) {
    const double g = std::max(1 + Dot(p, q), 0.01);
    const Vec3d sum = p + q, mark = pMark - sum * (Dot(pMark, q) / g);
    return {std::atan2(Dot(mark, Cross(q, qMark)), Dot(mark, qMark)), sum / g};
}

}  // namespace

// Keeps two points together. Its rows lie along the world's axes and share their settings, or along three
// axes of body A, each with settings of its own.
class t_pmBallJoint final : public pmJoint {
  public:
    using pmJoint::pmJoint;

  private:
    void ComputeRows() override {
        const Vec3d a = GetAnchor(0), b = GetAnchor(1), gap = a - b, offset = GetOffset(1);
        const Vec3d arm = type.isotropic ? GetOffset(0) : b - GetBodyARigid()->position;
        for (int i = 0; i < 3; ++i) {
            const Vec3d direction = type.isotropic ? unit[i] : GetAxisA(i);
            BeginRow(i, Dot(direction, gap));
            AddPart(i, 0, direction, Cross(arm, direction));
            AddPart(i, 1, -direction, -Cross(offset, direction));
        }
    }
};

// B's point slides along a line of A.
class t_pmPlungeJoint final : public pmJoint {
  public:
    t_pmPlungeJoint(int number, const JointType& description) : pmJoint(number, description) {
        t_pmPlungeJoint::SetGeometryDefaults();
    }

  private:
    void SetGeometryDefaults() override { SetFirstAxis(axesA, unit[0]); }
    bool SetVectorParam(int number, const Vec3d& value) override {
        if (!pmJoint::SetVectorParam(number, value)) return false;
        if (number == LocalAxisA) SetFirstAxis(axesA, Vec3d(axesA[0]));
        return true;
    }
    void ComputeRows() override {
        const Vec3d a = GetAnchor(0), b = GetAnchor(1), offset = GetOffset(1);
        for (int i = 0; i < 2; ++i) {
            const Vec3d direction = GetAxisA(i + 1);
            BeginRow(i, Dot(direction, a - b));
            AddPart(i, 0, direction, Cross(b - rigid[0]->position, direction));
            AddPart(i, 1, -direction, -Cross(offset, direction));
        }
    }
};

namespace {

struct Span {
    double length;
    Vec3d direction;
};
Span MeasureSpan(const Vec3d& distance) {
    constexpr double third = 0.5773502691896258;
    const double length = distance.Length();
    return {length, length > 0 ? distance / length : Vec3d(third, third, third)};
}

}  // namespace

// Two points keep their distance.
class t_pmBar final : public pmJoint {
  public:
    using pmJoint::pmJoint;

  private:
    void ComputeRows() override {
        const Span span = MeasureSpan(GetAnchor(0) - GetAnchor(1));
        BeginRow(0, span.length);
        AddPart(0, 0, span.direction, Cross(GetOffset(0), span.direction));
        AddPart(0, 1, -span.direction, -Cross(GetOffset(1), span.direction));
    }
};

// A bar from body A to a point between two bodies: B and C, or B and A itself (`Lever_2`).
class t_pmLever final : public pmJoint {
  public:
    using pmJoint::pmJoint;

  private:
    void ComputeRows() override {
        const int third = GetType() == Lever_2 ? 0 : 2;
        const Vec3d arm = rigid[size_t(third)]->orientation * offsets[2];
        const Vec3d end = GetAnchor(1) * weight + (rigid[size_t(third)]->position + arm) * (1 - weight);
        const Span span = MeasureSpan(GetAnchor(0) - end);
        const Vec3d& d = span.direction;
        BeginRow(0, span.length);
        Vec3d linear = d, angular = Cross(GetOffset(0), d);
        if (third == 0) linear -= d * (1 - weight), angular -= Cross(arm, d) * (1 - weight);
        AddPart(0, 0, linear, angular);
        AddPart(0, 1, d * -weight, Cross(GetOffset(1), d) * -weight);
        if (third != 0) AddPart(0, 2, d * (weight - 1), Cross(arm, d) * (weight - 1));
    }
    pmRigidBody* GetBodyC() const override { return GetType() == Lever_2 ? rigid[0] : rigid[2]; }
};

// Two bodies keep their orientation to each other.
class t_pmOriJoint final : public pmJoint {
  public:
    using pmJoint::pmJoint;

  private:
    void ComputeRows() override {
        Matrix33d relative;
        relative.SetProductTransposed(rigid[0]->orientation * oriOffset, rigid[1]->orientation);
        const Vec3d turn = RotationVector(relative);
        const double angle = turn.Length();
        // This correction keeps the speed of each row equal to the rate of its error, even at large angles.
        const double correction =
            angle < 0.001 ? 1.0 / 12 : (1 - angle / 2 / std::tan(angle / 2)) / (angle * angle);
        for (int i = 0; i < 3; ++i) {
            Vec3d direction = unit[i];
            if (!type.isotropic) {
                const Vec3d axis = GetAxisA(i);
                direction = axis - Cross(turn, axis) * 0.5 + Cross(turn, Cross(turn, axis)) * correction;
                BeginRow(i, Dot(turn, axis));
            } else {
                BeginRow(i, turn[i]);
            }
            AddPart(i, 0, {}, direction);
            AddPart(i, 1, {}, -direction);
        }
    }
};

// Two axes stay parallel. The first row turns about them: it has motor and friction, but no angle.
class t_pmAngularHinge final : public pmJoint {
  public:
    t_pmAngularHinge(int number, const JointType& description) : pmJoint(number, description) {
        t_pmAngularHinge::SetGeometryDefaults();
    }

  private:
    void SetGeometryDefaults() override {
        SetFirstAxis(axesA, unit[0]);
        settings[0].minForce = settings[0].maxForce = 0;
        rows[0].measured = false;
    }
    bool SetVectorParam(int number, const Vec3d& value) override {
        if (!pmJoint::SetVectorParam(number, value)) return false;
        if (number == LocalAxisA) SetFirstAxis(axesA, Vec3d(axesA[0]));
        return true;
    }
    void ComputeRows() override {
        const Vec3d b = rigid[1]->orientation * axisB;
        for (int i = 0; i < 3; ++i) {
            const Vec3d axis = GetAxisA(i), direction = i == 0 ? axis : Cross(axis, b);
            BeginRow(i, i == 0 ? 0 : Dot(axis, b));
            AddPart(i, 0, {}, direction);
            AddPart(i, 1, {}, -direction);
        }
    }
};

// A joint like that of a limb. Its rows are the twist about the limb's axis, the swing of that axis away from
// the other body's, and the direction across the swing, which is free.
class t_pmConeTwist final : public pmJoint {
  public:
    t_pmConeTwist(int number, const JointType& description) : pmJoint(number, description) {
        t_pmConeTwist::SetGeometryDefaults();
    }

  private:
    void SetGeometryDefaults() override {
        settings[1].maxError = pi / 2;
        settings[2].minForce = settings[2].maxForce = 0;
        rows[2].measured = false;
    }
    // The swing is an angle that is never negative. With a lower limit of 0 a joint at rest would count as at
    // that limit and be held to one side.
    double GetLowestError(int row) const override {
        const RowSettings& own = SettingsOf(row);
        return row == 1 && own.minError <= 0 && own.maxError > 0 ? -1 : own.minError;
    }
    void ComputeRows() override {
        const auto axisOfB = [this](int i) {
            return rigid[1]->orientation * oriOffset.TransposeTimes(axesA[size_t(i)]);
        };
        const Vec3d a = GetAxisA(0), b = axisOfB(0);
        const Twist twist = FindTwist(a, GetAxisA(2), b, axisOfB(2));
        const Vec3d across = Cross(b, a);
        const double sine = across.Length();
        const Vec3d swing = sine < 1e-9 ? GetAxisA(1) : across / sine;
        const Vec3d directions[] = {twist.normal, swing, Cross(swing, a + b).Normalized()};
        const double errors[] = {twist.angle, std::atan2(sine, Dot(a, b)), 0};
        for (int i = 0; i < 3; ++i) {
            BeginRow(i, errors[i]);
            AddPart(i, 0, {}, directions[i]);
            AddPart(i, 1, {}, -directions[i]);
        }
    }
};

// A joint that counts turns: it follows each shaft's angle from step to step.
class TurningJoint : public pmJoint {
  public:
    using pmJoint::pmJoint;

  protected:
    struct Shaft {
        double factor;  // error for each radian that the shaft turns
        Twist twist;
    };
    virtual int ShaftCount() const = 0;
    virtual Shaft GetShaft(int i) const = 0;

    void SetGeometryDefaults() override {
        running = 0;
        for (int i = 0; i < ShaftCount(); ++i) angles[size_t(i)] = GetShaft(i).twist.angle;
    }
    void AdvanceAngles() override {
        running = GetRunningError();
        for (int i = 0; i < ShaftCount(); ++i) angles[size_t(i)] = GetShaft(i).twist.angle;
    }
    double GetRunningError() const {
        double error = running;
        for (int i = 0; i < ShaftCount(); ++i) {
            const Shaft shaft = GetShaft(i);
            error += shaft.factor * WrapAngle(shaft.twist.angle - angles[size_t(i)]);
        }
        return error;
    }
    std::optional<double> GetAngle(int i) const override { return angles[size_t(i)]; }
    bool SetAngle(int i, double angle) override {
        angles[size_t(i)] = angle;
        return true;
    }
    // The twist between an axis of one body and an axis of another. A neighbouring body axis serves each as
    // its mark.
    static Twist FindShaftTwist(const pmRigidBody& p, Axis pAxis, const pmRigidBody& q, Axis qAxis) {
        const auto mark = [](const pmRigidBody& body, Axis axis) {
            return body.orientation.Column((axis.index + 2) % 3);
        };
        return FindTwist(p.orientation.Column(pAxis.index) * pAxis.sign, mark(p, pAxis),
                         q.orientation.Column(qAxis.index) * qAxis.sign, mark(q, qAxis));
    }
    bool TakeAxis(bool isInput, Axis axis, bool fixed) {
        if (fixed || axis.index < 0 || axis.index > 2 || (axis.sign != 1 && axis.sign != -1)) return false;
        (isInput ? input : output) = axis;
        if (IsBound()) SetGeometryDefaults();
        return true;
    }
    std::optional<Axis> GetAxis(bool isInput) const override { return isInput ? input : output; }

    Axis input, output;
    double running = 0;
    std::array<double, 3> angles{};
};

// How far B has turned against A.
class t_pmRotJoint final : public TurningJoint {
  public:
    t_pmRotJoint(int number, const JointType& description, bool fixedAxes, int axis)
        : TurningJoint(number, description), fixed(fixedAxes), defaultAxis{1, axis} {
        input = output = defaultAxis;
    }

  private:
    int ShaftCount() const override { return 1; }
    Shaft GetShaft(int) const override { return {1, FindShaftTwist(*rigid[1], output, *rigid[0], input)}; }
    bool SetAxis(bool isInput, Axis axis) override { return TakeAxis(isInput, axis, fixed); }
    bool BindRigidRigid(pmRigidBody& a, pmRigidBody& b, double step) override {
        input = output = defaultAxis;
        return pmJoint::BindRigidRigid(a, b, step);
    }
    // Tells the angle at which the error is 0, not the present one, so that saved limits keep their place.
    std::optional<double> GetAngle(int) const override { return WrapAngle(angles[0] - running); }
    bool SetAngle(int, double angle) override {
        running = WrapAngle(angles[0] - angle);
        return true;
    }
    void ComputeRows() override {
        const Vec3d normal = GetShaft(0).twist.normal;
        BeginRow(0, GetRunningError());
        AddPart(0, 0, {}, -normal);
        AddPart(0, 1, {}, normal);
    }
    const bool fixed;
    const Axis defaultAxis;
};

// Shafts in a housing, geared to each other: one output of a gearbox, two of a differential. The last body is
// the housing.
class t_pmGearing : public TurningJoint {
  public:
    t_pmGearing(int number, const JointType& description, bool fixedAxes, int outputs, int outputAxis)
        : TurningJoint(number, description),
          fixed(fixedAxes),
          outputCount(outputs),
          defaultOutput{1, outputAxis} {
        output = defaultOutput;
    }

  private:
    int ShaftCount() const override { return 1 + outputCount; }
    pmRigidBody& Housing() const { return *rigid[size_t(1 + outputCount)]; }
    Shaft GetShaft(int i) const override {
        // The signs of the axes are part of the factor, so the twist is measured without them.
        const Axis axis{1, i == 0 ? input.index : output.index};
        const double factor = i == 0 ? 1 : -ratio * input.sign * output.sign / outputCount;
        return {factor, FindShaftTwist(*rigid[size_t(i)], axis, Housing(), axis)};
    }
    bool SetAxis(bool isInput, Axis axis) override { return TakeAxis(isInput, axis, fixed); }
    void SetGeometryDefaults() override { TurningJoint::SetGeometryDefaults(); }
    bool BindThreeBodies(pmRigidBody& a, pmRigidBody& b, pmRigidBody& c, double step) override {
        ResetAxes();
        return pmJoint::BindThreeBodies(a, b, c, step);
    }
    bool BindFourBodies(pmRigidBody& a, pmRigidBody& b, pmRigidBody& c, pmRigidBody& d,
                        double step) override {
        ResetAxes();
        return pmJoint::BindFourBodies(a, b, c, d, step);
    }
    void ResetAxes() { input = {}, output = defaultOutput; }
    void ComputeRows() override {
        BeginRow(0, GetRunningError());
        Vec3d sum;
        for (int i = 0; i < ShaftCount(); ++i) {
            const Shaft shaft = GetShaft(i);
            const Vec3d part = shaft.twist.normal * shaft.factor;
            AddPart(0, i, {}, part);
            sum += part;
        }
        AddPart(0, ShaftCount(), {}, -sum);
    }
    const bool fixed;
    const int outputCount;
    const Axis defaultOutput;
};

std::unique_ptr<pmBaseConstraint> pmBaseConstraint::Create(int number) {
    if (number < 0 || number >= typeCount) return nullptr;
    const JointType& type = types[number];
    if (number < IsoPlungeJoint) return std::make_unique<t_pmBallJoint>(number, type);
    if (number == IsoPlungeJoint) return std::make_unique<t_pmPlungeJoint>(number, type);
    if (number < Lever_2) return std::make_unique<t_pmBar>(number, type);
    if (number <= Lever_3) return std::make_unique<t_pmLever>(number, type);
    if (number < AngularHinge) return std::make_unique<t_pmOriJoint>(number, type);
    switch (number) {
        case AngularHinge:
            return std::make_unique<t_pmAngularHinge>(number, type);
        case ConeTwist:
            return std::make_unique<t_pmConeTwist>(number, type);
        case RotJoint:
            return std::make_unique<t_pmRotJoint>(number, type, false, 2);
        case RotJoint_X:
            return std::make_unique<t_pmRotJoint>(number, type, true, 0);
        case RotJoint_Z:
            return std::make_unique<t_pmRotJoint>(number, type, true, 2);
        case Gearbox:
            return std::make_unique<t_pmGearing>(number, type, false, 1, 2);
        case Gearbox_Z:
            return std::make_unique<t_pmGearing>(number, type, true, 1, 2);
        case Differential:
            return std::make_unique<t_pmGearing>(number, type, false, 2, 0);
        default:
            return std::make_unique<t_pmGearing>(number, type, true, 2, 0);
    }
}

int pmBaseConstraint::FindType(std::string_view typeName) {
    for (int i = 0; i < typeCount; ++i)
        if (TextEqualNoCase(types[i].name, typeName)) return i;
    return -1;
}

std::string_view pmBaseConstraint::GetTypeName(int type) {
    return type >= 0 && type < typeCount ? types[type].name : "Invalid";
}

}  // namespace pTavik
