// The physics editor's bar of a constraint. It shows what the constraint's type has, so it is filled anew
// when that changes.
#include "devtools/physicseditor/constraintproperties.h"
#include "devtools/physicseditor/objectbars.h"
#include "devtools/physicseditor/ptool.h"

using namespace pTavik;
using platform::BarDirection;
using platform::BarVariable;
using platform::ToolBar;
using Constraint = pmBaseConstraint;

namespace {

constexpr std::string_view specificGroup = "Constraint Specific";

void DefineConstraintChoices() {
    std::vector<std::string> types;
    for (int type = -1; type < Constraint::typeCount; ++type)
        types.emplace_back(Constraint::GetTypeName(type));
    DefineNumberedChoices("ConsType", types, -1);
    DefineNumberedChoices("ConsGroup", {"Normal", "Testing", "Disabled"});
    DefineNumberedChoices("ConsAxis", {"+x", "+y", "+z", "-x", "-y", "-z"});
    DefineNumberedChoices("AutoErrorType", {"Off", "Same Side Only", "On"});
    DefineNumberedChoices("BreakabilityType", {"Off", "Same Side Only", "Both Sides", "Whole Constraint"});
}

bool JoinsDifferentBodies(const Constraint& constraint) {
    pmEnds ends = GetEnds(constraint);
    if (constraint.GetType() == Lever_2) ends[2] = nullptr;  // body C of a Lever_2 is always its body A
    return ends[0] && ends[1] && std::ranges::all_of(ends, [&](const pmRigidBody* end) {
               return !end || std::ranges::count(ends, end) == 1;
           });
}

void SetGroup(pTool& tool, EditedConstraint& edited, ToolBar& bar, ConstraintGroup group) {
    if (edited.group == group) return;
    for (pmSubsystem* left : tool.model.SetConstraintGroup(edited, group)) RebuildSubsystemBar(tool, *left);
    bar.SetParameter("", "label", edited.GetLabel());
    tool.BuildMainBar();
}

// Fills the bar of a constraint. The filler is gone once the bar is full, so the entries must not point to
// it.
class ConstraintBarFiller {
  public:
    ConstraintBarFiller(pTool& editor, EditedConstraint& object, ToolBar& toFill)
        : tool(editor), edited(object), constraint(*object.constraint), entries(BeginObjectBar(toFill)) {}

    void Fill();

  private:
    void AddIdentity();
    void AddBodies();
    void AddOriOffset();
    void AddShaftAxis(std::string_view name, bool isInput, std::string_view help);
    void AddLocalAxis(int number, const std::string& name, std::string_view color);
    void AddLocalAxes();
    void AddOffsets();
    void AddProperty(const ConstraintProperty& property, int direction = 0, bool numbered = false);
    void AddDirected(const DirectedProperties& row);

    bool IsAngular() const { return constraint.GetType() >= IsoOriJoint_0; }
    bool Has(int scalar) const { return constraint.GetScalarParam(scalar).has_value(); }
    void Group(std::string_view usual, int direction) {
        entries.Group(edited.byDirection ? FormatText("Direction #%d", direction) : std::string(usual));
    }
    auto Refill() const {
        return [&tool = tool, &edited = edited, &bar = entries.bar] {
            ConstraintBarFiller(tool, edited, bar).Fill();
        };
    }

    pTool& tool;
    EditedConstraint& edited;
    Constraint& constraint;
    BarBuilder entries;
};

void ConstraintBarFiller::Fill() {
    ToolBar& bar = entries.bar;
    DefineConstraintChoices();
    AddIdentity();
    AddBodies();
    const auto arrange = [&edited = edited, refill = Refill()](bool on) {
        edited.byDirection = on, refill();
    };
    entries
        .Flag(
            "Display Props By Direction", [&edited = edited] { return edited.byDirection; }, arrange)
        .Help("Groups the properties by the direction in which they act, and not by their kind.");

    // A separator in each of two groups fixes the order of the groups, whichever gets its first real entry
    // first.
    bar.AddSeparator("Junk #1", "group='Constraint Specific'");
    bar.AddSeparator("Junk #2", "group='Flexibility'");
    entries.Group(specificGroup);
    AddOriOffset();
    AddShaftAxis("Input Axis", true, "The axis of body A about which the input turns.");
    AddShaftAxis("Output Axis", false, "The axis of its own body about which each output turns.");
    entries.Group(edited.byDirection ? specificGroup : "Flexibility");
    AddProperty(stabilityProperty);
    entries.Group(specificGroup);
    AddProperty(ratioProperty);
    AddProperty(weightProperty);
    AddLocalAxes();
    AddOffsets();
    for (const DirectedProperties& row : directedProperties) AddDirected(row);
    entries.Group(edited.byDirection ? specificGroup : "Special");
    AddProperty(isoBreakProperty);
    AddProperty(locationSolvingProperty);

    entries.Group("Graphics");
    for (const auto& property : constraintRepProperties) AddRepProperty(entries, edited.rep, property);
    entries.Group("Statistics");
    entries.Number("Potential Energy (J)", "precision=5",
                   [&c = constraint] { return ConstraintSpringEnergy(c); });
    bar.Remove("Junk #1");
    bar.Remove("Junk #2");
    CloseGroups(bar, {specificGroup, "Flexibility", "Displacement Errors", "Forces", "Torques", "Special",
                      "Direction #0", "Direction #1", "Direction #2", "Graphics", "Statistics"});

    if (JoinsDifferentBodies(constraint)) return;
    bar.SetParameter("Group", "readonly", "true");
    SetGroup(tool, edited, bar, ConstraintGroup::Disabled);
}

void ConstraintBarFiller::AddIdentity() {
    const auto rename = [&tool = tool, &edited = edited, &bar = entries.bar](const std::string& typed) {
        edited.constraint->SetName(MakeUniqueName(tool.model.constraints, edited, typed));
        bar.SetParameter("", "label", edited.GetLabel());
        tool.BuildMainBar();
        RefreshSubsystemBars(tool);
    };
    entries
        .Text(
            "Constraint Name", [&c = constraint] { return c.name; }, rename)
        .Help(
            "The name must be unique among constraints in the system for identification purposes.  Names are "
            "case insensitive.");

    const auto retype = [&model = tool.model, &edited = edited, refill = Refill()](int32_t type) {
        model.ChangeConstraintType(edited, type);
        refill();
    };
    entries
        .Choice(
            "Type", "ConsType", [&c = constraint] { return c.GetType(); }, retype)
        .Help(constraintTypeHelp);

    const auto regroup = [&tool = tool, &edited = edited, &bar = entries.bar](int32_t group) {
        SetGroup(tool, edited, bar, ConstraintGroup(group));
    };
    entries
        .Choice(
            "Group", "ConsGroup", [&edited = edited] { return int32_t(edited.group); }, regroup)
        .Help(
            "Normal and testing constraints act, disabled ones are only kept. A constraint is disabled for "
            "as long as two of its bodies are the same.");
}

void ConstraintBarFiller::AddBodies() {
    const pmEnds ends = GetEnds(constraint);
    for (size_t end = 0; end < ends.size() && ends[end]; ++end) {
        const auto get = [&tool = tool, body = ends[end]] { return tool.ChoiceFromBody(body); };
        const auto set = [&tool = tool, &edited = edited, end, refill = Refill()](int32_t choice) {
            if (pmRigidBody* body = tool.BodyFromChoice(choice))
                tool.model.ChangeConstraintBody(edited, end, *body);
            refill();
        };
        entries.Choice(FormatText("Body %c", "ABCD"[end]), "EnumBodies", get, set)
            .Help(GetBodyHelp(constraint.GetType(), end));
    }
    if (constraint.GetType() == Lever_2) entries.Set("readonly", "true");
}

void ConstraintBarFiller::AddOriOffset() {
    const std::optional<Matrix33d> offset = constraint.GetOriOffset();
    if (!offset) return;
    std::function<void(const Matrix33d&)> set;
    if (constraint.SetOriOffset(*offset))
        set = [&c = constraint](const Matrix33d& to) { c.SetOriOffset(to); };
    entries
        .Orientation(
            "Ori Offset", [&c = constraint] { return *c.GetOriOffset(); }, set)
        .Help(
            "The orientation offset defines the difference between two bodies' rest orientations.  This is "
            "defined as the rotation from body A to body B.");
}

void ConstraintBarFiller::AddShaftAxis(std::string_view name, bool isInput, std::string_view help) {
    if (!constraint.GetAxis(isInput)) return;
    const auto get = [&c = constraint, isInput] {
        const Constraint::Axis axis = *c.GetAxis(isInput);
        return axis.index + (axis.sign < 0 ? 3 : 0);
    };
    const auto set = [&c = constraint, isInput](int32_t choice) {
        c.SetAxis(isInput, {choice < 3 ? 1 : -1, choice % 3});
    };
    entries.Choice(name, "ConsAxis", get, set).Help(help);
    if (!HasFreeAxes(constraint)) entries.Set("readonly", "true");
}

void ConstraintBarFiller::AddLocalAxis(int number, const std::string& name, std::string_view color) {
    if (!constraint.GetVectorParam(number)) return;
    const auto get = [&c = constraint, number] { return *c.GetVectorParam(number); };
    const auto set = [&c = constraint, number](const Vec3d& to) {
        constraint_edits::SetLocalAxis(c, number, to);
    };
    entries.Vector(name + " *", "step=0.001 precision=5", get, [get, set](int axis, double value) {
        Vec3d direction = get();
        direction[axis] = value;
        set(direction);
    });

    // The bar's arrow has its x axis pointing the other way.
    const auto arrow = BarVariable::With<BarDirection>(
        [get] {
            return BarDirection{-get().x, get().y, get().z};
        },
        [set](const BarDirection& to) {
            set({-to.x, to.y, to.z});
        });
    entries.Add(name, arrow, "opened=true showval=false")
        .Help(FormatText("This is an axis defined relative to body %c's reference frame.  The resulting "
                         "behavior depends on the type of constraint.",
                         number == Constraint::LocalAxisB ? 'B' : 'A'));
    if (!color.empty()) entries.Set("arrowcolor", color);
}

// Adds the three axes on body A. A type of constraint has all of them, or none.
void ConstraintBarFiller::AddLocalAxes() {
    constexpr std::string_view colors[] = {"255 0 0", "0 255 0", "0 0 255"};
    for (int direction = 0; direction < 3; ++direction) {
        Group(specificGroup, direction);
        AddLocalAxis(Constraint::LocalAxisA + direction, FormatText("Local Axis A #%d", direction),
                     colors[direction]);
    }
    entries.Group(specificGroup);
    AddLocalAxis(Constraint::LocalAxisB, "Local Axis B", {});
}

void ConstraintBarFiller::AddOffsets() {
    const auto addOffset = [this](int number, char body) {
        if (!constraint.GetVectorParam(number)) return false;
        const auto get = [&c = constraint, number] { return *c.GetVectorParam(number); };
        const auto set = [&c = constraint, number, get](int axis, double value) {
            Vec3d offset = get();
            offset[axis] = value;
            c.SetVectorParam(number, offset);
        };
        entries.Vector(FormatText("Local Offset %c *", body), "precision=5 step=0.001", get, set)
            .Help(FormatText("Where the constraint takes hold of body %c, in that body's axes.", body));
        return true;
    };
    const bool snaps = addOffset(Constraint::LocalOffsetA, 'A') && constraint.GetType() <= AnisoBallJoint_2;
    if (snaps && constraint.GetVectorParam(Constraint::LocalOffsetB))
        entries.Button("Snap B To A (World)", [&c = constraint] { constraint_edits::SnapAnchor(c, 1); });
    addOffset(Constraint::LocalOffsetB, 'B');
    if (snaps)
        entries.Button("Snap A To B (World)", [&c = constraint] { constraint_edits::SnapAnchor(c, 0); });
    addOffset(Constraint::LocalOffsetC, 'C');
}

void ConstraintBarFiller::AddDirected(const DirectedProperties& row) {
    const std::string_view group = IsAngular() ? row.angularGroup : row.linearGroup;
    for (int direction = 0; direction < 3; ++direction) {
        Group(group, direction);
        for (const ConstraintProperty& property : row.properties)
            AddProperty(property, direction, Has(property.first + 1));
    }
    const int type = constraint.GetType();
    if (row.properties[0].first != Constraint::MinError || type < Bar_0 || type > Lever_3) return;
    Group(group, 0);
    entries.Button("Snap Min/Max To Current",
                   [&c = constraint] { constraint_edits::SnapLimitsToCurrentError(c); });
}

void ConstraintBarFiller::AddProperty(const ConstraintProperty& property, int direction, bool numbered) {
    const int number = property.first + direction;
    if (!Has(number)) return;
    const auto [base, unit] = IsAngular() && property.angular.name ? property.angular : property.linear;
    const std::string name =
        base + (numbered ? FormatText(" #%d", direction) : "") + (unit ? FormatText(" (%s)", unit) : "");
    const auto get = [&c = constraint, &property, number] { return property.get(c, number); };
    std::function<void(double)> set;
    if (property.set) set = [&c = constraint, &property, number](double to) { property.set(c, number, to); };

    switch (property.form) {
        case ConstraintProperty::number:
            entries.Number(name, property.detail, get, set);
            break;
        case ConstraintProperty::text:
            entries.Text(
                name, [get] { return FormatBarNumber(get()); },
                [set, &property](const std::string& typed) {
                    set(ParseBarNumber(property.lowest, property.highest, typed));
                });
            break;
        case ConstraintProperty::choice:
            entries.Choice(
                name, property.detail, [get] { return int32_t(get()); }, set);
            break;
        case ConstraintProperty::flag:
            entries.Flag(
                name, [get] { return get() != 0; }, set);
            break;
    }
    entries.Help(direction == 0 ? property.help
                                : FormatText("Same as %s #0 (which applies to direction #0 of an anisotropic "
                                             "constraint), but this applies to direction #%d.",
                                             base, direction));
}

}  // namespace

void OpenConstraintBar(pTool& tool, EditedConstraint& edited) {
    if (const ToolBar* open = FindConstraintBar(NameOf(edited)))
        return platform::RaiseToolBar(open->GetName());
    ConstraintBarFiller(tool, edited, NewObjectBar(BarKind::constraint, edited.GetLabel())).Fill();
}
