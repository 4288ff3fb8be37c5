// Parameters of the joints and the work on their rows.
#include "physics/joint.h"

#include <limits>

#include "foundation/random.h"

namespace pTavik {

namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();

enum LimitState { mayPush = 1, mayPull = 2 };
// `dryFriction` is a value of `autoError`, the other two are values of `breakability`. With a breakability of
// 1, a row that was pulled beyond its limit can still push, and the other way round.
constexpr double dryFriction = 2;
constexpr double breakBothSides = 2, breakWhole = 3;

}  // namespace

pmJoint::pmJoint(int number, const JointType& description) : type(description), typeNumber(number) {
    Bind({}, {}, 0);
}

bool pmJoint::Bind(std::initializer_list<pmPointMass*> bodies, std::initializer_list<pmRigidBody*> rigidOnes,
                   double step) {
    points.fill(nullptr);
    rigid.fill(nullptr);
    std::copy(bodies.begin(), bodies.end(), points.begin());
    std::copy(rigidOnes.begin(), rigidOnes.end(), rigid.begin());
    stepLength = step;
    RowSettings stiff;
    stiff.damperRate = stiff.maxForce = infinity;
    stiff.minForce = -infinity;
    stiff.minError = stiff.maxError = type.special.restError;
    settings.fill(stiff);
    // The bounds are infinite until the first step, so that no impulse that a file sets can count as an
    // overload.
    pmRow unloaded;
    unloaded.lower = -infinity, unloaded.upper = infinity;
    rows.fill(unloaded);
    stability = QuantizeSqrtByte(1);
    isoBreakLimit = false;
    locationSolving = type.special.solvesLocation;
    if (Has(Counter)) counter = uint8_t(RunTimeRandom());
    axesA = {Vec3d(1, 0, 0), Vec3d(0, 1, 0), Vec3d(0, 0, 1)};
    axisB = {1, 0, 0};
    offsets.fill({});
    oriOffset = {};
    weight = 0.5;
    ratio = 1;
    return true;
}

bool pmJoint::BindFourBodies(pmRigidBody& a, pmRigidBody& b, pmRigidBody& c, pmRigidBody& d, double step) {
    if (type.bodies != BodyKinds::fourRigid) return false;
    Bind({&a, &b, &c, &d}, {&a, &b, &c, &d}, step);
    SetGeometryDefaults();
    return true;
}

bool pmJoint::BindThreeBodies(pmRigidBody& a, pmRigidBody& b, pmRigidBody& c, double step) {
    if (type.bodies != BodyKinds::threeRigid) return false;
    Bind({&a, &b, &c}, {&a, &b, &c}, step);
    SetGeometryDefaults();
    return true;
}

bool pmJoint::BindPointPoint(pmPointMass& a, pmPointMass& b, double step) {
    return type.bodies == BodyKinds::pointPoint && Bind({&a, &b}, {}, step);
}

bool pmJoint::BindRigidPoint(pmRigidBody& a, pmPointMass& b, double step) {
    return type.bodies == BodyKinds::rigidPoint && Bind({&a, &b}, {&a}, step);
}

bool pmJoint::BindRigidRigid(pmRigidBody& a, pmRigidBody& b, double step) {
    if (type.bodies != BodyKinds::rigidRigid) return false;
    Bind({&a, &b}, {&a, &b}, step);
    SetGeometryDefaults();
    return true;
}

// --- parameters -----------------------------------------------------------------------------------

bool pmJoint::SetOriOffset(const Matrix33d& offset) {
    if (type.special.oriOffset != OriOffset::adjustable) return false;
    for (int i = 0; i < 3; ++i)
        if (!offset.Row(i).IsFinite()) return false;
    oriOffset = offset;
    return true;
}

std::optional<Matrix33d> pmJoint::GetOriOffset() const {
    if (type.special.oriOffset == OriOffset::none) return {};
    return oriOffset;
}

double* pmJoint::FindRowSetting(int number) {
    struct Group {
        int first;
        double RowSettings::*member;
    };
    static constexpr Group groups[] = {{SpringRate, &RowSettings::springRate},
                                       {DamperRate, &RowSettings::damperRate},
                                       {Motor, &RowSettings::motor},
                                       {MinForceOrTorque, &RowSettings::minForce},
                                       {MaxForceOrTorque, &RowSettings::maxForce},
                                       {MinError, &RowSettings::minError},
                                       {MaxError, &RowSettings::maxError},
                                       {AutoError, &RowSettings::autoError},
                                       {Breakability, &RowSettings::breakability}};
    for (const Group& group : groups)
        if (number >= group.first && number < group.first + 3)
            return &(settings[size_t(number - group.first)].*group.member);
    return nullptr;
}

bool pmJoint::SetScalarParam(int number, double value) {
    const bool known = number == StepLength || (number > Type && number < scalarCount && Has(number));
    if (!known || std::isnan(value)) return false;
    const auto in = [number](int first) { return number >= first && number < first + 3; };
    const bool mayBeInfinite = in(SpringRate) || in(DamperRate) || in(MinForceOrTorque) ||
                               in(MaxForceOrTorque) || in(MinError) || in(MaxError);
    if (std::isinf(value) && !mayBeInfinite) return false;
    if (in(CurrentError)) return false;
    if (in(AccumImpulse)) {
        rows[size_t(number - AccumImpulse)].impulse = value;
        return true;
    }
    if (in(MinForceOrTorque)) value = std::min(value, 0.0);
    if (in(MaxForceOrTorque)) value = std::max(value, 0.0);
    if ((in(SpringRate) || in(DamperRate)) && value < 0) return false;
    if (in(AutoError)) value = std::clamp(std::trunc(value), 0.0, dryFriction);
    if (in(Breakability)) value = std::clamp(std::trunc(value), 0.0, breakWhole);
    if (double* const setting = FindRowSetting(number)) {
        *setting = value;
        return true;
    }
    switch (number) {
        case StepLength:
            stepLength = value;
            return true;
        case SpringStability:
            stability = QuantizeSqrtByte(value);
            return true;
        case Ratio:
            if (value == 0) return false;
            ratio = value;
            return true;
        case Weight:
            weight = value;
            return true;
        case Contacting:
            if (!(value >= 0 && value <= INT32_MAX)) return false;
            for (int i = 0; i < type.rows; ++i) rows[size_t(i)].limitState = int(value) >> (2 * i) & 3;
            return true;
        case IsoBreakLimit:
            isoBreakLimit = value != 0;
            return true;
        case LocationSolving:
            locationSolving = value != 0;
            return true;
        case Counter:
            counter = uint8_t(std::clamp(value, 0.0, 255.0));
            return true;
        default:
            return SetAngle(number - AngleA, value);
    }
}

std::optional<double> pmJoint::GetScalarParam(int number) const {
    if (number == Type) return typeNumber;
    if (number == StepLength) return stepLength;
    if (number < 0 || number >= scalarCount || !Has(number)) return {};
    pmJoint& self = const_cast<pmJoint&>(*this);  // finding a setting and updating the rows are not const
    if (number >= CurrentError && number < CurrentError + 3) {
        if (!IsBound()) return 0.0;
        self.ComputeRows();
        const pmRow& row = rows[size_t(number - CurrentError)];
        return row.measured ? row.error : 0.0;
    }
    if (number >= AccumImpulse && number < AccumImpulse + 3)
        return rows[size_t(number - AccumImpulse)].impulse;
    if (const double* const setting = self.FindRowSetting(number)) return *setting;
    switch (number) {
        case SpringStability:
            return DequantizeSqrtByte(stability);
        case Ratio:
            return ratio;
        case Weight:
            return weight;
        case Contacting: {
            int states = 0;
            for (int i = 0; i < type.rows; ++i) states |= rows[size_t(i)].limitState << (2 * i);
            return states;
        }
        case IsoBreakLimit:
            return isoBreakLimit;
        case LocationSolving:
            return locationSolving;
        case Counter:
            return counter;
        default:
            return GetAngle(number - AngleA);
    }
}

bool pmJoint::SetVectorParam(int number, const Vec3d& value) {
    if (number < 0 || number >= vectorCount || !(type.vectors >> number & 1) || !value.IsFinite())
        return false;
    if (number >= LocalOffsetA) {
        offsets[size_t(number - LocalOffsetA)] = value;
        return true;
    }
    const double length = value.Length();
    if (length == 0) return false;
    constexpr double unitEnough = 1e-12;  // so that a saved axis comes back to the last digit
    const Vec3d axis = std::fabs(length - 1) > unitEnough ? value / length : value;
    (number == LocalAxisB ? axisB : axesA[size_t(number)]) = axis;
    return true;
}

std::optional<Vec3d> pmJoint::GetVectorParam(int number) const {
    if (number < 0 || number >= vectorCount || !(type.vectors >> number & 1)) return {};
    if (number >= LocalOffsetA) return offsets[size_t(number - LocalOffsetA)];
    return number == LocalAxisB ? axisB : axesA[size_t(number)];
}

// --- rows -----------------------------------------------------------------------------------------

Vec3d pmJoint::GetOffset(int body) const {
    const pmRigidBody* const b = rigid[size_t(body)];
    return b && body < 3 ? b->orientation * offsets[size_t(body)] : Vec3d();
}

void pmJoint::BeginRow(int row, double error) {
    rows[size_t(row)].error = error;
    rows[size_t(row)].partCount = 0;
}

void pmJoint::AddPart(int row, int body, const Vec3d& linear, const Vec3d& angular) {
    pmRow& r = rows[size_t(row)];
    r.parts[size_t(r.partCount++)] = {points[size_t(body)], rigid[size_t(body)], linear, angular};
}

double pmJoint::GetSoftness(const RowSettings& row) const {
    const double s = DequantizeSqrtByte(stability) * stepLength;
    const double resistance = (row.springRate * s + row.damperRate) * stepLength;
    return resistance > 0 ? 1 / resistance : infinity;
}

// Breaks each row that was loaded to one of its force limits: that limit becomes 0. A higher `breakability`
// also takes the row's other limit, or those of all rows. Files keep the limits, so the joint stays broken.
void pmJoint::BreakRows() {
    if (type.isotropic && type.rows > 1) {
        RowSettings& all = settings[0];
        const double limit = std::min(-all.minForce, all.maxForce) * stepLength;
        double square = 0;
        for (int i = 0; i < type.rows; ++i) square += rows[size_t(i)].impulse * rows[size_t(i)].impulse;
        if (isoBreakLimit && limit > 0 && square >= limit * limit) all.minForce = all.maxForce = 0;
        return;
    }
    for (int i = 0; i < type.rows; ++i) {
        const pmRow& row = rows[size_t(i)];
        RowSettings& own = SettingsOf(i);
        // The impulse is compared with the limits of the last step, in which it arose. A limit that was 0
        // in that step carried nothing, even if it has been raised since.
        const bool pulled = row.limitState & mayPull && row.lower < 0 && row.impulse <= row.lower;
        const bool pushed = row.limitState & mayPush && row.upper > 0 && row.impulse >= row.upper;
        if (own.breakability == 0 || (!pulled && !pushed)) continue;
        if (own.breakability == breakWhole)
            for (RowSettings& any : settings) any.minForce = any.maxForce = 0;
        if (pulled || own.breakability >= breakBothSides) own.minForce = 0;
        if (pushed || own.breakability >= breakBothSides) own.maxForce = 0;
    }
}

void pmJoint::MoveErrorBound(RowSettings& row, bool upper, double to) const {
    const bool together = row.autoError == dryFriction && row.minError == row.maxError;
    (upper ? row.maxError : row.minError) = to;
    if (together || row.minError > row.maxError) row.minError = row.maxError = to;
}

// Lets a row slip that is loaded to its limit: by dry friction, or because the joint wears loose.
void pmJoint::AdjustErrors(int i) {
    const pmRow& row = rows[size_t(i)];
    RowSettings& own = SettingsOf(i);
    if (own.autoError == 0 || !row.measured || (type.isotropic && type.rows > 1)) return;
    const bool pulled = row.limitState & mayPull && row.impulse <= row.lower;
    const bool pushed = row.limitState & mayPush && row.impulse >= row.upper;
    if (pulled == pushed) return;
    double to = row.error;
    if (own.autoError == dryFriction && own.minError == own.maxError && own.springRate > 0)
        to += row.errorRate / own.springRate * stepLength * (pulled ? own.minForce : own.maxForce);
    MoveErrorBound(own, pulled, to);
}

void pmJoint::SetLimits(int i) {
    pmRow& row = rows[size_t(i)];
    RowSettings& own = SettingsOf(i);
    const double pull = own.minForce * stepLength, push = own.maxForce * stepLength;
    const auto set = [&](double bias, double lower, double upper, int state) {
        row.bias = bias + own.motor;
        row.lower = lower, row.upper = upper;
        row.limitState = state;
    };
    if (!row.measured)
        set(0, pull, push, mayPush | mayPull);
    else if (own.minError == own.maxError)
        set((own.minError - row.error) * row.errorRate, pull, push, mayPush | mayPull);
    else if (row.error <= GetLowestError(i))
        set((own.minError - row.error) * row.errorRate, 0, push, mayPush);
    else if (row.error >= own.maxError)
        set((own.maxError - row.error) * row.errorRate, pull, 0, mayPull);
    else
        set(0, 0, 0, 0);
    if (own.autoError != 0 && row.measured && !(type.isotropic && type.rows > 1)) {
        if (own.motor > 0 && row.limitState & mayPush)
            MoveErrorBound(own, false, row.error + stepLength * own.motor);
        if (own.motor < 0 && row.limitState & mayPull)
            MoveErrorBound(own, true, row.error + stepLength * own.motor);
    }
}

void pmJoint::PrepareRows() {
    if (!CanWork()) {
        for (pmRow& row : rows) row.on = false;
        return;
    }
    AdvanceAngles();
    ComputeRows();
    BreakRows();
    for (int i = 0; i < type.rows; ++i) {
        pmRow& row = rows[size_t(i)];
        const RowSettings& own = SettingsOf(i);
        row.softness = GetSoftness(own);
        if (std::isinf(own.springRate))
            row.errorRate = 1 / (DequantizeSqrtByte(stability) * stepLength);
        else
            row.errorRate = own.springRate > 0 ? stepLength * own.springRate * row.softness : 0;
        AdjustErrors(i);
        SetLimits(i);
        const double inverseMass = row.InverseMass();
        row.on = (row.lower != 0 || row.upper != 0) && std::isfinite(row.softness) &&
                 std::isfinite(row.bias) && inverseMass > 0;
        if (!row.on) {
            row.impulse = 0;
            continue;
        }
        row.massFactor = overRelaxation / (inverseMass + row.softness);
        row.impulse = std::clamp(row.impulse, row.lower, row.upper);
        row.Apply(row.impulse);
    }
}

void pmJoint::IterateMotion() {
    for (int i = 0; i < type.rows; ++i) {
        pmRow& row = rows[size_t(i)];
        if (!row.on) continue;
        const double change = row.massFactor * (row.bias - row.Speed() - row.softness * row.impulse);
        const double impulse = std::clamp(row.impulse + change, row.lower, row.upper);
        row.Apply(impulse - row.impulse);
        row.impulse = impulse;
    }
}

// Puts the bodies back where rigid rows want them. Velocities stay.
void pmJoint::IterateLocation() {
    if (!locationSolving || !CanWork()) return;
    for (int i = 0; i < type.rows; ++i) {
        pmRow& row = rows[size_t(i)];
        const RowSettings& own = SettingsOf(i);
        if (!row.measured || row.softness != 0) continue;  // springs and dampers may give way
        ComputeRows();                                     // the previous row's correction moved the bodies
        const double outside = row.error > own.maxError        ? row.error - own.maxError
                               : row.error < GetLowestError(i) ? row.error - own.minError
                                                               : 0;
        const double pull = own.minForce * stepLength, push = own.maxForce * stepLength;
        const bool givesWay = outside > 0 ? row.impulse <= pull : row.impulse >= push;
        const double inverseMass = row.InverseMass();
        if (outside == 0 || !std::isfinite(outside) || givesWay || inverseMass <= 0) continue;
        row.Move(std::clamp(-outside / inverseMass, pull * stepLength, push * stepLength));
    }
}

}  // namespace pTavik
