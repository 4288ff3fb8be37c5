// What the physics editor edits: bodies, constraints and subsystems with their looks. It knows nothing of
// bars. Objects are told apart by their names, in any letter case, and live as long as the model.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "devtools/physicseditor/graphicsreps.h"
#include "foundation/text.h"
#include "physics/constraintsystem.h"
#include "physics/subsystem.h"

struct EditedBody {
    pTavik::pmRigidBody body;
    RigidBodyGraphicsRep rep;
};

enum class ConstraintGroup { Normal, Testing, Disabled };  // disabled ones are only kept
inline constexpr const char* groupPrefixes[] = {"", "[Testing] ", "[Disabled] "};

struct EditedConstraint {
    std::unique_ptr<pTavik::pmBaseConstraint> constraint;  // replaced when its type changes
    ConstraintGraphicsRep rep;
    ConstraintGroup group = ConstraintGroup::Disabled;
    bool byDirection = false;  // its bar groups the entries by direction

    bool IsActive() const { return group != ConstraintGroup::Disabled; }
    std::string GetLabel() const { return groupPrefixes[int(group)] + constraint->name; }
};

inline const std::string& NameOf(const EditedBody& edited) { return edited.body.name; }
inline const std::string& NameOf(const EditedConstraint& edited) { return edited.constraint->name; }
inline const std::string& NameOf(const pTavik::pmSubsystem& subsystem) { return subsystem.name; }

template <class Object>
[[nodiscard]] Object* FindNamed(const std::vector<std::unique_ptr<Object>>& list, std::string_view name) {
    for (const auto& object : list)
        if (TextEqualNoCase(NameOf(*object), name)) return object.get();
    return nullptr;
}

// The wanted name, with a number behind it when another object of the list has it already.
template <class Object>
[[nodiscard]] std::string MakeUniqueName(const std::vector<std::unique_ptr<Object>>& list,
                                         const Object& object, std::string wanted) {
    std::ranges::replace(wanted, '"', '\'');  // a double quote would end the name in a file
    if (TextEqualNoCase(wanted, NameOf(object))) return wanted;
    std::string name = wanted;
    for (int n = 0; FindNamed(list, name); ++n) name = FormatText("%s_uniq%d", wanted.c_str(), n);
    return name;
}

class EditorModel {
  public:
    static constexpr pTavik::pmSystemParameters defaultParameters{100, -9.807, 1, 8, 2};
    static constexpr double lowestSampleRate = 5;

    pTavik::pmSystemParameters parameters = defaultParameters;
    bool OffsetsStayLocal = true;  // constraints' attachments move with a body that a person moves
    pTavik::pmRigidBody staticWorld = pTavik::MakeStaticBody();  // holds the ends that have no body
    std::vector<std::unique_ptr<EditedBody>> bodies;
    std::vector<std::unique_ptr<EditedConstraint>> constraints;  // in the order of their groups
    std::vector<std::unique_ptr<pTavik::pmSubsystem>> subsystems;

    void Clear();  // keeps `OffsetsStayLocal`
    bool IsEmpty() const { return bodies.empty() && constraints.empty() && subsystems.empty(); }
    bool HasFlownApart() const;

    // --- changing it; without an object each makes a new one with a free name ----------------------
    EditedBody& AddRigidBody(std::unique_ptr<pTavik::pmRigidBody> body = nullptr);
    EditedConstraint& AddConstraint(
        std::unique_ptr<pTavik::pmBaseConstraint> constraint = nullptr);  // a new constraint is disabled
    pTavik::pmSubsystem& AddSubsystem(std::unique_ptr<pTavik::pmSubsystem> subsystem = nullptr);

    // The constraint becomes the last of its new group. Returns the subsystems from which it was removed
    // because it is disabled now.
    std::vector<pTavik::pmSubsystem*> SetConstraintGroup(EditedConstraint& edited, ConstraintGroup group);
    // `ChangeConstraintType` and `ChangeConstraintBody` keep every parameter that the constraint still takes
    // afterwards.
    void ChangeConstraintType(EditedConstraint& edited, int type);
    void ChangeConstraintBody(EditedConstraint& edited, size_t end, pTavik::pmRigidBody& body);

    void SetSampleRate(double rate);
    void MoveBody(pTavik::pmRigidBody& body, const Matrix33d& orientation, const Vec3d& position);
    void ClearDynamicVariables();

    // --- measuring it ------------------------------------------------------------------------------
    uint32_t BodyDOFs() const { return uint32_t(6 * bodies.size()); }
    uint32_t CountConstraintDOFs(ConstraintGroup group) const;
    double KineticEnergy() const;  // J
    double SpringPotentialEnergy() const;
    double GravityPotentialEnergy() const;
    double BodyGravityPotentialEnergy(const pTavik::pmRigidBody& body) const {
        return -body.position.y * parameters.GravityAccel * body.mass;
    }

    // --- its file (modelfile.cpp) -------------------------------------------------------------------
    // Adds what the file holds. Gives its first problem, or "" for none; the log has all of them.
    [[nodiscard]] std::string Read(const std::string& path);
    [[nodiscard]] std::string Format() const;
    // Replaces the model in a file's old text. Whatever else the text holds is kept.
    [[nodiscard]] std::string FormatInto(std::string_view oldText) const;

  private:
    pTavik::pmEnds GetEndsOrWorld(const pTavik::pmBaseConstraint& constraint);
    RepColors NextUniqueColor();

    std::array<int, 3> colorCounters{151, 146, 50};
};

[[nodiscard]] double ConstraintSpringEnergy(const pTavik::pmBaseConstraint& constraint);  // J

// Several bodies, taken as one.
struct MassProperties {
    double mass = 0;  // kg
    Vec3d centre;     // m
    Vec3d inertia;    // kg m2, about the world's axes through the centre
};
[[nodiscard]] MassProperties SumMasses(const std::vector<pTavik::pmRigidBody*>& bodies);
