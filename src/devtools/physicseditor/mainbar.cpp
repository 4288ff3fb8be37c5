// The physics editor's main bar: files, running, the lists of objects, statistics and the selected bodies.
#include "devtools/harness/barbuilder.h"
#include "devtools/physicseditor/objectbars.h"
#include "devtools/physicseditor/ptool.h"

using platform::BarRotation;
using platform::BarVariable;

namespace {

// ListObjects opens these groups again by the names AddLists gave them, so both must use the same
// constants for an object's button to land in the group of its create button.
constexpr std::string_view bodiesGroup = "Rigid Bodies", constraintsGroup = "Constraints",
                           subsystemsGroup = "Subsystems";

BarVariable Counted(std::function<uint32_t()> count) { return BarVariable::With<uint32_t>(std::move(count)); }

// Removes the buttons whose names begin with `prefix`, and adds one for each object of the list.
template <class Object>
void ListButtons(BarBuilder& entries, const char* prefix, const std::vector<std::unique_ptr<Object>>& list,
                 auto labelOf, auto open) {
    // The names are the prefix and the index in the list, such as "rbvar0" and "rbvar1". They
    // belong to the positions, not to the objects, and so are given out afresh at each call.
    const auto nameOf = [prefix](size_t i) { return prefix + std::to_string(i); };
    // Removal stops at the first name the bar does not have, which works because the numbers run
    // from 0 without a gap. With three old buttons it removes 0, 1 and 2 and ends at 3, however
    // long the list is now.
    for (size_t i = 0; entries.bar.Remove(nameOf(i));) ++i;
    // The click handler refers to the object itself and not to its place in the vector, so it
    // stays valid when the vector grows. It does not outlive the object, so the buttons must be
    // listed again once an object is destroyed.
    for (size_t i = 0; i < list.size(); ++i)
        entries.Button(nameOf(i), [open, &object = *list[i]] { open(object); })
            .Set("label", labelOf(*list[i]));
}

}  // namespace

// May be called again whenever objects come or go. The fixed entries are added just once, when the
// bar is created; a later call renews only the objects' buttons and the choices.
void pTool::BuildMainBar() {
    platform::ToolBar* bar = platform::FindToolBar(mainBarName);
    if (!bar) {
        bar = platform::NewToolBar(mainBarName);
        bar->Define("",
                    "refresh=0.125 alpha=170 position='30 50' size='290 400' valueswidth='100' label='Main'");
        BarBuilder entries(*bar);
        AddControls(entries);
        AddLists(entries);
        AddStatistics(entries);
        AddEnergies(entries);
        AddSelection(entries);
    }
    // Must follow AddLists on a new bar, so that each group already holds its create button when
    // the objects' buttons are added.
    ListObjects(*bar);
    DefineChoices();
}

void pTool::AddControls(BarBuilder& entries) {
    pTavik::pmSystemParameters& parameters = model.parameters;
    entries.Add("System Name", BarVariable::Of(systemName));
    entries.Button("Load System", [this] { LoadModel(); });
    entries.Button("Save System", [this] { SaveModel(false); });
    entries.Button("Clear Dynamic Variables", [this] { model.ClearDynamicVariables(); })
        .Help(
            "Takes away the kinetic energy, not the potential energy, and the last force or torque of each "
            "constraint, from which the solver starts. Files keep all of these, so a loaded system may be in "
            "motion already.");
    // Only a turn made through the bar passes here and raises the flag; code that writes
    // cameraOrientation directly has to raise it itself.
    const auto turnCamera = [this](const BarRotation& to) {
        cameraOrientation = to;
        cameraOrientationChanged = true;
    };
    entries
        .Add("Camera Orientation",
             BarVariable::With<BarRotation>([this] { return cameraOrientation; }, turnCamera),
             "axisx=-x opened=true")
        .Help(
            "Drag the ball, or the picture, to turn the camera; the wheel zooms. With Ctrl: keypad 4, 6, 8 "
            "and 2 turn it, 7 and 9 move it back and forth, 1 and 3 zoom, 5 looks along the next axis, the "
            "arrow keys shift it. Alt makes each finer.");
    entries.Add("Gravity Accel", BarVariable::Of(parameters.GravityAccel),
                "min=-1000.0 max=1000.0 step=0.001");
    entries.Flag(
        "Run Physics", [this] { return running; }, [this](bool on) { SetRunPhysics(on); });
    entries.Button("Run Single Timestep", [this] { RequestSingleStep(); });

    entries.Group("Properties");
    // The rate is set through SetSampleRate instead of being bound like the iteration counts
    // below, because constraints are built with a time step derived from it. Capturing
    // `parameters` by reference is sound after this function returns, since it refers to the
    // model's member.
    entries.Number(
        "Sample Rate", "min=5.0 max=50000.0 step=5.0", [&parameters] { return parameters.SampleRate; },
        [this](double rate) { SetSampleRate(rate); });
    // Zero is a valid count for all three kinds of iteration: ModelStepper::Step then runs no pass
    // of that kind, except that a convergence test still runs its motion passes.
    entries.Add("Subsystem Iterations", BarVariable::Of(parameters.SubsystemIters), "min=0 max=10 step=1");
    entries.Add("Motion Iterations", BarVariable::Of(parameters.MotionIters), "min=0 max=1000 step=1");
    entries.Add("Location Iterations", BarVariable::Of(parameters.LocationIters), "min=0 max=100 step=1");
}

void pTool::AddLists(BarBuilder& entries) {
    // `create` is a pointer to a member function of EditorModel and `open` a free function that
    // takes the tool and the object, so one lambda serves all three kinds of object.
    const auto addList = [&](std::string_view group, std::string_view button, auto create, auto open) {
        entries.Group(group);
        // `create` and `open` are captured by value, since the click comes long after addList and
        // its parameters are gone.
        entries.Button(button, [this, create, open] {
            auto& object = (model.*create)(nullptr);
            // The bar is renewed before the object's own bar opens, so the new object is already
            // listed and among the choices. This happens inside a click on the same bar, but only
            // the numbered object buttons are removed, not the one being clicked.
            BuildMainBar();
            open(*this, object);
        });
        entries.Separator();
    };
    addList(bodiesGroup, "Create Rigid Body ...", &EditorModel::AddRigidBody, OpenRigidBodyBar);
    addList(constraintsGroup, "Create Constraint ...", &EditorModel::AddConstraint, OpenConstraintBar);
    addList(subsystemsGroup, "Create Subsystem ...", &EditorModel::AddSubsystem, OpenSubsystemBar);
}

void pTool::ListObjects(platform::ToolBar& bar) {
    BarBuilder entries(bar);
    // A generic lambda can be handed to ListButtons and used for bodies and subsystems alike,
    // which the bare name of an overloaded function could not.
    const auto name = [](const auto& object) { return NameOf(object); };
    entries.Group(bodiesGroup);
    ListButtons(entries, "rbvar", model.bodies, name, [this](auto& body) { OpenRigidBodyBar(*this, body); });
    entries.Group(constraintsGroup);
    // Constraints show GetLabel instead of the plain name that bodies and subsystems show.
    ListButtons(entries, "bcvar", model.constraints, std::mem_fn(&EditedConstraint::GetLabel),
                [this](auto& constraint) { OpenConstraintBar(*this, constraint); });
    entries.Group(subsystemsGroup);
    ListButtons(entries, "ssvar", model.subsystems, name,
                [this](auto& group) { OpenSubsystemBar(*this, group); });
    // Each renewal of the list clears this for all constraints, so a value set earlier does not
    // survive a call of BuildMainBar.
    for (const auto& edited : model.constraints) edited->byDirection = false;
}

void pTool::AddStatistics(BarBuilder& entries) {
    entries.Group("Statistics");
    entries.Add("Body DOFs", Counted([this] { return model.BodyDOFs(); }))
        .Help("This is the number of Degrees Of Freedom before constraints are applied.");
    entries
        .Add("Constraint DOFs",
             Counted([this] { return model.CountConstraintDOFs(ConstraintGroup::Normal); }))
        .Help(
            "The degrees of freedom that constraints restrict, though not always fully: an angular hinge "
            "counts 3, one of which only brakes and friction restrict. An overconstrained system counts some "
            "twice.");
    entries.Add("Testing Constraint DOFs",
                Counted([this] { return model.CountConstraintDOFs(ConstraintGroup::Testing); }));

    // The getters below keep references into the stepper, which is a member of the tool, so they
    // remain valid after this function has returned.
    const ModelStepper& s = stepper;
    // The stepper measures in seconds and the bar shows microseconds: 0.00025 s appears as 250.0.
    // The inner lambda copies `seconds`, because the parameter ends with the call.
    const auto addTime = [&](std::string_view name, std::function<double()> seconds) {
        entries.Number(name, "precision=1", [seconds] { return seconds() * 1e6; })
            .Help(
                "This wall clock measurement may be inaccurate for small systems or below 1 or 2 "
                "microseconds and includes time retrieval.");
    };
    addTime("Prep/Misc Time (us)", [&s] { return s.prepTime; });
    addTime("Subsystem Time (us)", [&s] { return s.subsystemTime; });
    addTime("Motion Time (us)", [&s] { return s.motionTime; });
    addTime("Location Time (us)", [&s] { return s.locationTime; });
    addTime("Total Time (us)", [&s] { return s.prepTime + s.subsystemTime + s.motionTime + s.locationTime; });
    entries.Separator();

    // The flag is set before the step is requested, and ModelStepper::Step resets it as it reads
    // it, so just one step gets the long run.
    entries.Button("Test Convergence", [this] { stepper.testConvergence = true, RequestSingleStep(); })
        .Help(
            "Runs one step with about 10,000 iterations in place of its last. 'Last Iter Total % Change' "
            "then shows how far the usual result is from the nearly exact one. The system is not put back.");
    // Step assigns a whole new result to `last`, but the object stays where it is, so the bound
    // address keeps showing the newest value.
    entries.Add("Impulse (mixed units and approximate)", BarVariable::Of(s.last.impulse), "precision=5");
    entries.Add("Min % Change Threshold", BarVariable::Of(stepper.minChangeThreshold), "step=1.0e-12")
        .Help(
            "Filters out the tiny values of constraints whose exact solution is zero, which would otherwise "
            "dominate the average and the maximum change.");
    // The stepper keeps changes as fractions, so 0.0125 is shown as 1.25. `share` must refer to a
    // field of the stepper and not to a temporary, as the getter reads it at each display.
    const auto addChange = [&](std::string_view name, const double& share, std::string_view help) {
        entries.Number(name, "precision=5", [&share] { return share * 100; }).Help(help);
    };
    addChange("Penultimate Total % Change", s.penultimate.total,
              "How much all forces and torques changed in the motion iteration before the last. Compare it "
              "with the last.");
    addChange("Last Iter Total % Change", s.last.total,
              "How much all forces and torques changed in the last motion iteration. Compare it with the one "
              "before.");
    addChange("Last Iter Avg % Change", s.last.average,
              "The percent changes of all constraint DOFs, summed and divided by their number.");
    addChange("Last Iter Max % Change", s.last.maximum,
              "The maximum percent change found for any constraint DOF force or torque.  This value tends to "
              "be a little noisy, depending on the 'Min % Change Threshold' parameter.");
    entries.Separator();
}

void pTool::AddEnergies(BarBuilder& entries) {
    entries.Number("Kinetic Energy (J)", "precision=5", [this] { return model.KineticEnergy(); })
        .Help("This is the approximate kinetic energy of bodies in motion.");
    entries
        .Number("Potential Energy [Springs] (J)", "precision=5",
                [this] { return model.SpringPotentialEnergy(); })
        .Help(
            "This is the approximate potential energy stored in springs.  Note that the potential energy of "
            "a spring with infinite rate is assumed to be zero, even if the displacement is non-zero.");
    entries
        .Number("Potential Energy [Gravity] (J)", "precision=5",
                [this] { return model.GravityPotentialEnergy(); })
        .Help(gravityEnergyHelp);
    // Calls the three energy functions anew instead of adding up the values shown above, so it
    // does not depend on the order in which the entries are refreshed.
    const auto total = [this] {
        return model.KineticEnergy() + model.SpringPotentialEnergy() + model.GravityPotentialEnergy();
    };
    entries.Number("Total Energy (J)", "precision=5", total).Help(totalEnergyHelp);
}

void pTool::AddSelection(BarBuilder& entries) {
    entries.Group("Selected");
    entries.Add("Offsets Stay At Local Position", BarVariable::Of(model.OffsetsStayLocal))
        .Help(
            "When a body's location is edited, the offsets, axes and orientation offsets of its constraints "
            "move with it. Switched off, they keep their place in the world. An orientation offset, for one, "
            "is defined relative to body A and so belongs to it.");
    // The selection is summed each time a value is read, so the three entries below follow a
    // change of the selection without the bar being rebuilt.
    const auto selected = [this] { return SumMasses(GetSelectedBodies()); };
    // Only the centre can be edited, one axis at a time; the mass and the inertia are given no
    // setter.
    entries.Vector(
        "Center of Gravity *", "step=0.01 precision=5", [selected] { return selected().centre; },
        [this](int axis, double value) { SetSelectedCenterOfGravity(axis, value); });
    entries.Number("Mass", "precision=5", [selected] { return selected().mass; });
    entries.Vector("World Inertia *", "precision=5", [selected] { return selected().inertia; });
}

// --- choices: the bodies and then the world; a prompt and then the active constraints ----------------

void pTool::DefineChoices() const {
    // A body's number is its index in this list, and the world comes after the last body: with two
    // bodies the world is number 2. BodyFromChoice and ChoiceFromBody rely on this order. Among
    // the constraints, number 0 is the prompt.
    std::vector<std::string> bodies, constraints{"< pick one ... >"};
    for (const auto& edited : model.bodies) bodies.push_back(NameOf(*edited));
    bodies.push_back(model.staticWorld.name);
    for (const auto& edited : model.constraints)
        if (edited->IsActive()) constraints.push_back(NameOf(*edited));
    DefineNumberedChoices("EnumBodies", bodies);
    DefineNumberedChoices("EnumConstraints", constraints);
}

// Gives null for a number out of range. A negative choice becomes a huge index in the conversion
// and so fails both comparisons.
pTavik::pmRigidBody* pTool::BodyFromChoice(int32_t choice) {
    const auto index = size_t(choice);
    if (index == model.bodies.size()) return &model.staticWorld;
    return index < model.bodies.size() ? &model.bodies[index]->body : nullptr;
}

// A body that is not in the list gives the number of bodies, which is the world's number. The
// static world is found this way, and a null pointer also comes out as the world.
int32_t pTool::ChoiceFromBody(const pTavik::pmRigidBody* body) const {
    const auto found =
        std::ranges::find(model.bodies, body, [](const auto& edited) { return &edited->body; });
    return int32_t(found - model.bodies.begin());
}

pTavik::pmBaseConstraint* pTool::ConstraintFromChoice(int32_t choice) const {
    // Choice 0, the prompt, wraps round to the largest size_t and is turned away by the range
    // check below, so it gives null just as an inactive constraint does.
    const size_t index = size_t(choice) - 1;
    if (index >= model.constraints.size() || !model.constraints[index]->IsActive()) return nullptr;
    return model.constraints[index]->constraint.get();
}
