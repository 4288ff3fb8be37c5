#include "devtools/physicseditor/constraintproperties.h"

#include "physics/constraintsystem.h"

using namespace constraint_edits;
using Property = ConstraintProperty;

const Property stabilityProperty{
    .first = Constraint::SpringStability,
    .form = Property::number,
    .linear = {"Spring Stability"},
    .detail = "step=10000000.0 precision=3",
    .help =
        "How much the length of a step damps the springs. 1 is always stable; less is livelier, more is "
        "deader. It has 256 levels, from 1/256 to 256.",
    .set = SetStability};
const Property ratioProperty{
    .first = Constraint::Ratio,
    .form = Property::number,
    .linear = {"Ratio"},
    .detail = "step=0.01 precision=5",
    .help = "The input's speed over the output's. It may be negative, but never zero."};
const Property weightProperty{
    .first = Constraint::Weight,
    .form = Property::number,
    .linear = {"Weight"},
    .detail = "step=0.001 precision=5",
    .help = "The share of body B's offset in the lever's end; body C's has the rest."};
const Property isoBreakProperty{
    .first = Constraint::IsoBreakLimit,
    .form = Property::flag,
    .linear = {"Isotropic Break Threshold"},
    .help =
        "The joint breaks when its force or torque, in any direction, reaches the smaller of its limits."};
const Property locationSolvingProperty{
    .first = Constraint::LocationSolving,
    .form = Property::flag,
    .linear = {"Location Solving"},
    .help =
        "After each step the bodies are put back where the rigid directions want them. Without it only their "
        "speeds are held, and an error may creep in."};

namespace {

constexpr Property rates[] = {{.first = Constraint::SpringRate,
                               .form = Property::text,
                               .linear = {"Spring Rate", "N/m"},
                               .angular = {"Spring Rate", "Nm/rad"},
                               .help = "Pulls the error back between its limits. It acts once the damper "
                                       "rate is finite; 'inf' may be typed.",
                               .set = SetRate,
                               .lowest = 0},
                              {.first = Constraint::DamperRate,
                               .form = Property::text,
                               .linear = {"Damper Rate", "N/m/s"},
                               .angular = {"Damper Rate", "Nm/rad/s"},
                               .help = "Resists a change of the error. Type 'inf' for a rigid joint.",
                               .set = SetRate,
                               .lowest = 0}};

constexpr Property errorLimits[] = {
    {.first = Constraint::MinError,
     .form = Property::text,
     .linear = {"Min Error", "m"},
     .angular = {"Min Error", "rad"},
     .help =
         "At or below this error the constraint pushes; between its limits it is free. '-inf' may be typed.",
     .set = SetErrorLimit},
    {.first = Constraint::MaxError,
     .form = Property::text,
     .linear = {"Max Error", "m"},
     .angular = {"Max Error", "rad"},
     .help =
         "At or above this error the constraint pulls; between its limits it is free. 'inf' may be typed.",
     .set = SetErrorLimit}};

constexpr Property errors[] = {{.first = Constraint::CurrentError,
                                .form = Property::number,
                                .linear = {"Error", "m"},
                                .angular = {"Error", "rad"},
                                .detail = "precision=5",
                                .help = "The distance or angle between the bodies, as it is now.",
                                .set = nullptr}};

constexpr Property motors[] = {
    {.first = Constraint::Motor,
     .form = Property::number,
     .linear = {"Motor", "m/s"},
     .angular = {"Motor", "rad/s"},
     .detail = "step=0.1 precision=5",
     .help = "Drives the error at this speed, within the limits of force or torque."}};

constexpr Property forceLimits[] = {
    {.first = Constraint::MinForceOrTorque,
     .form = Property::text,
     .linear = {"Min Force", "N"},
     .angular = {"Min Torque", "Nm"},
     .help = "The most that the constraint pulls with, as a negative number. '-inf' may be typed.",
     .highest = 0},
    {.first = Constraint::MaxForceOrTorque,
     .form = Property::text,
     .linear = {"Max Force", "N"},
     .angular = {"Max Torque", "Nm"},
     .help = "The most that the constraint pushes with. 'inf' may be typed.",
     .lowest = 0}};

constexpr Property forces[] = {
    {.first = Constraint::AccumImpulse,
     .form = Property::number,
     .linear = {"Force", "N"},
     .angular = {"Torque", "Nm"},
     .detail = "precision=5",
     .help = "What the constraint gave in the last step. The next one starts from it.",
     .get = GetForce,
     .set = SetForce}};

constexpr Property autoErrors[] = {
    {.first = Constraint::AutoError,
     .form = Property::choice,
     .linear = {"Auto Error"},
     .detail = "AutoErrorType",
     .help = "The error limits give way when the constraint slips or its motor runs. 'Same Side Only' wears "
             "the joint loose; 'On' moves both limits, like dry friction."}};

constexpr Property breakabilities[] = {
    {.first = Constraint::Breakability,
     .form = Property::choice,
     .linear = {"Breakability"},
     .detail = "BreakabilityType",
     .help = "What becomes zero once a limit of force or torque is reached: that limit ('Same Side Only'), "
             "both of this direction ('Both Sides'), or those of all directions ('Whole Constraint')."}};

constexpr DirectedProperties rows[] = {{"Flexibility", "Flexibility", rates},
                                       {"Displacement Errors", "Displacement Errors", errorLimits},
                                       {"Displacement Errors", "Displacement Errors", errors},
                                       {"Forces", "Torques", motors},
                                       {"Forces", "Torques", forceLimits},
                                       {"Forces", "Torques", forces},
                                       {"Special", "Special", autoErrors},
                                       {"Special", "Special", breakabilities}};

}  // namespace

const std::span<const DirectedProperties> directedProperties = rows;

std::string_view GetBodyHelp(int type, size_t end) {
    using namespace pTavik;
    constexpr struct {
        int firstType, lastType;
        std::array<std::string_view, 4> ends;
    } helps[] = {
        {Lever_2,
         Lever_2,
         {"This is both the anchor and one of the weighted bodies.", "This is the other weighted body.",
          "This is identical to Body A for constraint type Lever 2."}},
        {Lever_3,
         Lever_3,
         {"This is the anchor, whose offset defines one end of the lever joint.",
          "This is one of the weighted bodies.", "This is the other weighted body."}},
        {Gearbox,
         Gearbox_Z,
         {"This is the input shaft into the gearbox.", "This is the output shaft from the gearbox.",
          "This is the gearbox body, which may be the vehicle itself when they are rigidly connected."}},
        {Differential,
         Differential_ZX,
         {"This is the input shaft into the differential.",
          "This is one of the output shafts from the differential.",
          "This is the other output shaft from the differential.",
          "This is the differential body, which may be the vehicle itself."}}};
    for (const auto& help : helps)
        if (type >= help.firstType && type <= help.lastType) return help.ends[end];
    return {};
}

const std::string_view constraintTypeHelp =
    "Ball joints hold two points together (3 DOFs); a plunge joint lets one slide along an axis (2). Bars "
    "keep two points at a distance, levers a point from a place between two others (1). Ori joints hold two "
    "orientations together, a hinge leaves one axis free, a cone twist limits swing and twist (3). Rot "
    "joints, gearboxes and differentials couple turns about axes (1).\n"
    "Iso types have one set of properties for all directions, Aniso types one for each. The number tells how "
    "many offsets a type has; a letter, that its axes are fixed.";
