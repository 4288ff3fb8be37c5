// The physics editor's bar of a rigid body: mass, place, motion, looks and energy.
#include <numbers>

#include "devtools/physicseditor/objectbars.h"
#include "devtools/physicseditor/ptool.h"

using platform::BarVariable;
using pTavik::pmRigidBody;

namespace {

constexpr struct {
    const char* label;
    double perRadianPerSecond;
} rotationUnits[] = {{"radians / second", 1},
                     {"degrees / second", degreesPerRadian},
                     {"Rotations Per Minute", 30 / std::numbers::pi}};

// Sets a body's moment of inertia about one axis. No solid has a moment beyond the sum of the other two, so
// the other two change where the new moment needs it.
void SetPrincipalMoment(pmRigidBody& body, int axis, double moment) {
    constexpr double margin = 1.0000001;
    Vec3d moments = body.inertia;
    moments[axis] = moment;
    double &first = moments[axis == 0 ? 1 : 0], &second = moments[axis == 2 ? 1 : 2];
    if (const double excess = moment * margin / (first + second); excess > 1)
        first *= excess, second *= excess;
    else if (first * margin > moment + second)
        first = (moment + second) / margin;
    else if (second * margin > moment + first)
        second = (moment + first) / margin;
    body.SetInertia(moments);
}

void AddMassAndLocation(BarBuilder& entries, EditorModel& model, pmRigidBody& body) {
    entries.Group("Properties");
    entries.Number(
        "Mass", "min=0.0001 max=100000.0 step=0.01 precision=4", [&] { return body.mass; },
        [&](double mass) { body.SetMass(mass); });
    entries.Vector(
        "Inertia *", "min=0.00001 max=100000.0 step=0.001 precision=5", [&] { return body.inertia; },
        [&](int axis, double moment) { SetPrincipalMoment(body, axis, moment); });

    entries.Group("Location");
    const auto move = [&](int axis, double to) {
        Vec3d position = body.position;
        position[axis] = to;
        model.MoveBody(body, body.orientation, position);
    };
    entries.Vector(
        "Pos *", "step=0.005 precision=5", [&] { return body.position; }, move);
    entries.Orientation(
        "Ori", [&] { return body.orientation; },
        [&](const Matrix33d& to) { model.MoveBody(body, to, body.position); });
}

// Adds the entries for a body's motion in the axes of a frame, which must outlive the bar.
void AddMotion(BarBuilder& entries, const std::string& prefix, pmRigidBody& body, const Matrix33d& frame,
               int32_t& units) {
    const auto setComponent = [&frame](Vec3d& inWorld, int axis, double to) {
        Vec3d inFrame = frame.TransposeTimes(inWorld);
        inFrame[axis] = to;
        inWorld = frame * inFrame;
    };
    entries.Vector(
        prefix + "Vel *", "step=0.1 precision=4", [&] { return frame.TransposeTimes(body.velocity); },
        [&body, setComponent](int axis, double to) { setComponent(body.velocity, axis, to); });
    entries.Add(prefix + "Rot Units", BarVariable::Of(units).From("RotUnits"));
    entries.Vector(
        prefix + "Rot *", "step=0.05 precision=4",
        [&] { return frame.TransposeTimes(body.angularVelocity) * rotationUnits[units].perRadianPerSecond; },
        [&body, &units, setComponent](int axis, double to) {
            setComponent(body.angularVelocity, axis, to / rotationUnits[units].perRadianPerSecond);
            body.UpdateAngularMomentum();
        });
}

void AddGraphics(BarBuilder& entries, RigidBodyGraphicsRep& rep) {
    const auto setAutoSize = [&rep, &bar = entries.bar](bool on) {
        rep.AutoSize = on;
        for (const char* name : {"Half Dimension X", "Half Dimension Y", "Half Dimension Z"})
            bar.SetParameter(name, "visible", on ? "false" : "true");
    };
    entries.Group("Graphics");
    entries.Add("Representation", BarVariable::Of(rep.Type).From("GraphicsType"));
    for (const auto& property : bodyRepProperties)
        if (property.member == decltype(property.member)(&RigidBodyGraphicsRep::AutoSize))
            entries.Flag(
                property.label, [&rep] { return rep.AutoSize; }, setAutoSize);
        else
            AddRepProperty(entries, rep, property);
    setAutoSize(rep.AutoSize);
}

void AddEnergies(BarBuilder& entries, const EditorModel& model, const pmRigidBody& body) {
    entries.Group("Statistics");
    entries.Number("Kinetic Energy (J)", "precision=5", [&] { return body.KineticEnergy(); })
        .Help("This is the approximate kinetic energy of the body in motion.");
    entries
        .Number("Potential Energy (J)", "precision=5", [&] { return model.BodyGravityPotentialEnergy(body); })
        .Help(gravityEnergyHelp);
    entries
        .Number("Total Energy (J)", "precision=5",
                [&] { return body.KineticEnergy() + model.BodyGravityPotentialEnergy(body); })
        .Help(totalEnergyHelp);
}

void DefineChoices(std::string_view list, const auto& table) {
    std::vector<std::string> labels;
    for (const auto& row : table) labels.push_back(row.label);
    DefineNumberedChoices(list, labels);
}

}  // namespace

void OpenRigidBodyBar(pTool& tool, EditedBody& edited) {
    pmRigidBody& body = edited.body;
    if (const platform::ToolBar* open = FindBodyBar(body.name))
        return platform::RaiseToolBar(open->GetName());
    DefineChoices("RotUnits", rotationUnits);
    DefineChoices("GraphicsType", shapeNames);
    platform::ToolBar& bar = NewObjectBar(BarKind::body, body.name);
    BarBuilder entries = BeginObjectBar(bar);

    const auto rename = [&](const std::string& typed) {
        body.SetName(MakeUniqueName(tool.model.bodies, edited, typed));
        bar.SetParameter("", "label", body.name);
        tool.BuildMainBar();
    };
    entries
        .Text(
            "Rigid Body Name", [&] { return body.name; }, rename)
        .Help(
            "The name must be unique among bodies in the system for identification purposes, and are case "
            "insensitive.");
    AddMassAndLocation(entries, tool.model, body);
    entries.Group("Motion (World)");
    AddMotion(entries, "", body, tool.model.staticWorld.orientation, tool.rotationUnits);
    entries.Group("Motion (Local)");
    AddMotion(entries, "Local ", body, body.orientation, tool.rotationUnits);
    AddGraphics(entries, edited.rep);
    AddEnergies(entries, tool.model, body);
    CloseGroups(bar,
                {"Properties", "Location", "Motion (World)", "Motion (Local)", "Graphics", "Statistics"});
}
