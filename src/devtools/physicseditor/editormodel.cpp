#include "devtools/physicseditor/editormodel.h"

#include <algorithm>

#include "physics/freerotation.h"

using namespace pTavik;
using Constraint = pmBaseConstraint;

namespace {

template <class Object>
std::string FindFreeName(const std::vector<std::unique_ptr<Object>>& list, const char* kind) {
    for (int n = 0;; ++n)
        if (std::string name = FormatText("(%s_%d)", kind, n); !FindNamed(list, name)) return name;
}

// Binding puts every parameter back to its default, so they are read before and written after.
void RebindConstraint(const Constraint& old, Constraint& target, const pmEnds& ends, double step) {
    const std::optional<Matrix33d> oriOffset = old.GetOriOffset();
    const std::optional<Constraint::Axis> input = old.GetAxis(true), output = old.GetAxis(false);
    std::array<std::optional<double>, Constraint::scalarCount> scalars;
    std::array<std::optional<Vec3d>, Constraint::vectorCount> vectors;
    for (size_t n = 0; n < scalars.size(); ++n) scalars[n] = old.GetScalarParam(int(n));
    for (size_t n = 0; n < vectors.size(); ++n) vectors[n] = old.GetVectorParam(int(n));

    BindEnds(target, ends, step);
    if (oriOffset) target.SetOriOffset(*oriOffset);
    if (input) target.SetAxis(true, *input);
    if (output) target.SetAxis(false, *output);
    for (size_t n = 0; n < scalars.size(); ++n)
        if (scalars[n]) target.SetScalarParam(int(n), *scalars[n]);
    for (size_t n = 0; n < vectors.size(); ++n)
        if (vectors[n]) target.SetVectorParam(int(n), *vectors[n]);
}

}  // namespace

void EditorModel::Clear() {
    subsystems.clear();
    constraints.clear();
    bodies.clear();
    staticWorld = MakeStaticBody();  // a new one, since a model that flew apart has spoilt the old one
    parameters = defaultParameters;
}

bool EditorModel::HasFlownApart() const {
    constexpr double absurd = 1e12;  // m, m/s and rad/s
    return std::ranges::any_of(bodies, [](const auto& edited) {
        const pmRigidBody& body = edited->body;
        return !(body.position.Length() + body.velocity.Length() + body.angularVelocity.Length() < absurd);
    });
}

// --- changing it ----------------------------------------------------------------------------------

RepColors EditorModel::NextUniqueColor() {
    constexpr int steps[] = {37, 93, 145}, range = 192, darkest = 48, mostTries = 500;
    RepColors colors;
    const auto hasColor = [&](const auto& object) { return object->rep.Color == colors.Color; };
    for (int tries = 0; tries < mostTries; ++tries) {
        uint32_t color = 0x80, highlight = 0xC0;
        for (size_t i = 0; i < colorCounters.size(); ++i) {
            colorCounters[i] = (colorCounters[i] + steps[i]) % range;
            const auto channel = uint32_t(colorCounters[i] + darkest);
            color = color << 8 | channel;
            highlight = highlight << 8 | (channel / 2 + 128);
        }
        colors = {int32_t(color), int32_t(highlight)};
        if (std::ranges::none_of(bodies, hasColor) && std::ranges::none_of(constraints, hasColor)) break;
    }
    return colors;
}

EditedBody& EditorModel::AddRigidBody(std::unique_ptr<pmRigidBody> body) {
    auto edited = std::make_unique<EditedBody>();
    if (body)
        edited->body = *body;
    else
        edited->body.SetName(FindFreeName(bodies, "rigidbody"));
    static_cast<RepColors&>(edited->rep) = NextUniqueColor();
    return *bodies.emplace_back(std::move(edited));
}

EditedConstraint& EditorModel::AddConstraint(std::unique_ptr<Constraint> constraint) {
    if (!constraint) {
        constraint = std::make_unique<Constraint>();
        constraint->SetName(FindFreeName(constraints, "constraint"));
    }
    auto edited = std::make_unique<EditedConstraint>();
    edited->constraint = std::move(constraint);
    static_cast<RepColors&>(edited->rep) = NextUniqueColor();
    return *constraints.emplace_back(std::move(edited));
}

pmSubsystem& EditorModel::AddSubsystem(std::unique_ptr<pmSubsystem> subsystem) {
    if (!subsystem) {
        subsystem = std::make_unique<pmSubsystem>();
        subsystem->SetName(FindFreeName(subsystems, "subsystem"));
    }
    return *subsystems.emplace_back(std::move(subsystem));
}

std::vector<pmSubsystem*> EditorModel::SetConstraintGroup(EditedConstraint& edited, ConstraintGroup group) {
    if (edited.group == group) return {};
    edited.group = group;
    std::ranges::stable_sort(
        constraints, {}, [&](const auto& other) { return std::pair(other->group, other.get() == &edited); });
    std::vector<pmSubsystem*> left;
    for (const auto& subsystem : subsystems)
        if (!edited.IsActive() && std::ranges::count(subsystem->GetConstraints(), edited.constraint.get())) {
            subsystem->RemoveConstraint(*edited.constraint);
            left.push_back(subsystem.get());
        }
    return left;
}

pmEnds EditorModel::GetEndsOrWorld(const Constraint& constraint) {
    pmEnds ends = GetEnds(constraint);
    std::ranges::replace(ends, nullptr, &staticWorld);
    return ends;
}

void EditorModel::ChangeConstraintType(EditedConstraint& edited, int type) {
    std::unique_ptr<Constraint> replacement = Constraint::Create(type);
    if (!replacement) return;
    Constraint& old = *edited.constraint;
    replacement->SetName(old.name);
    RebindConstraint(old, *replacement, GetEndsOrWorld(old), 1 / parameters.SampleRate);
    for (const auto& subsystem : subsystems) subsystem->ReplaceConstraint(old, *replacement);
    edited.constraint = std::move(replacement);
}

void EditorModel::ChangeConstraintBody(EditedConstraint& edited, size_t end, pmRigidBody& body) {
    pmEnds ends = GetEndsOrWorld(*edited.constraint);
    ends[end] = &body;
    RebindConstraint(*edited.constraint, *edited.constraint, ends, 1 / parameters.SampleRate);
}

void EditorModel::SetSampleRate(double rate) {
    parameters.SampleRate = rate;
    for (const auto& edited : constraints)
        edited->constraint->SetScalarParam(Constraint::StepLength, 1 / rate);
}

void EditorModel::ClearDynamicVariables() {
    for (const auto& edited : bodies) StopBody(edited->body);
    for (const auto& edited : constraints) ClearImpulses(*edited->constraint);
}

// --- measuring it ---------------------------------------------------------------------------------

uint32_t EditorModel::CountConstraintDOFs(ConstraintGroup group) const {
    size_t count = 0;
    for (const auto& edited : constraints)
        if (edited->group == group) count += std::max<size_t>(edited->constraint->GetRows().size(), 1);
    return uint32_t(count);
}

double EditorModel::KineticEnergy() const {
    double energy = 0;
    for (const auto& edited : bodies) energy += edited->body.KineticEnergy();
    return energy;
}

double EditorModel::SpringPotentialEnergy() const {
    double energy = 0;
    for (const auto& edited : constraints)
        if (edited->IsActive()) energy += ConstraintSpringEnergy(*edited->constraint);
    return energy;
}

double EditorModel::GravityPotentialEnergy() const {
    double energy = 0;
    for (const auto& edited : bodies) energy += BodyGravityPotentialEnergy(edited->body);
    return energy;
}

double ConstraintSpringEnergy(const Constraint& constraint) {
    // A row that lacks a value takes that of the row before: an isotropic type has values only in the first.
    double energy = 0, rate = 0, lowest = 0, highest = 0;
    for (int row = 0; row < 3; ++row) {
        const std::optional<double> error = constraint.GetScalarParam(Constraint::CurrentError + row);
        if (!error) break;
        rate = constraint.GetScalarParam(Constraint::SpringRate + row).value_or(rate);
        lowest = constraint.GetScalarParam(Constraint::MinError + row).value_or(lowest);
        highest = constraint.GetScalarParam(Constraint::MaxError + row).value_or(highest);
        const double stretch = *error < lowest ? *error - lowest : *error > highest ? *error - highest : 0;
        if (std::isfinite(rate)) energy += 0.5 * rate * stretch * stretch;
    }
    return energy;
}

MassProperties SumMasses(const std::vector<pmRigidBody*>& bodies) {
    MassProperties sum;
    for (const pmRigidBody* body : bodies) sum.mass += body->mass, sum.centre += body->position * body->mass;
    if (!(sum.mass > 0)) return {};
    sum.centre = sum.centre / sum.mass;
    for (const pmRigidBody* body : bodies) {
        const Matrix33d own = RotatedDiagonal(body->orientation, body->inertia);
        const Vec3d away = body->position - sum.centre;
        for (int axis = 0; axis < 3; ++axis)
            sum.inertia[axis] +=
                own[axis][axis] + body->mass * (away.LengthSquared() - away[axis] * away[axis]);
    }
    return sum;
}
