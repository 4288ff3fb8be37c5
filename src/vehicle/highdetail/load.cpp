// Building the car from its files and releasing it.
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/vehicleslot.h"
#include "tyre/rigidring/rigidringtire.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "vehicledata/setup/setupselection.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

// Turns a slot's files into a car that can be driven, or leaves the vehicle empty. Load reads the
// definition and the setup into local objects and hands them to Build, which binds the model's
// bodies, checks that the files fit together and copies the values over. Only then are the driver
// aids and the head added. If Build fails, Load calls Release, so that no half-built car stays
// behind.
constexpr const char* bodyNames[] = {"body",     "fl_wheel",   "fl_spindle", "fr_wheel",  "fr_spindle",
                                     "rl_wheel", "rl_spindle", "rr_wheel",   "rr_spindle"};

// Reports an upright with a wrong number of links. If a bar is missing the car drives, but that wheel goes
// where it likes. With a bar too many the wheel cannot spring.
void CheckLinks(const pmModel& model, const HighDetailWheel& wheel, const std::string& modelFile) {
    // A free body can move in six ways; five held leave the one in which the wheel springs. One
    // joint and two bars make 3 + 2 = 5, as do five single bars.
    constexpr ptrdiff_t needed = 5, ofJoint = 3, ofHinge = 2;  // a joint holds as much as 3 bars
    const pmModelBody* const upright = wheel.suspensionBody;
    if (!upright) return;
    const auto count = [&](const auto& links) {
        return std::ranges::count_if(links, [&](const auto& link) {
            // The upright may stand at either end of a link. Links to its own wheel body are left
            // out, since they do not hold it to the chassis.
            return (link.positiveBody == upright && link.negativeBody != wheel.wheelBody) ||
                   (link.negativeBody == upright && link.positiveBody != wheel.wheelBody);
        });
    };
    const ptrdiff_t held = count(model.bars) + ofJoint * count(model.joints) + ofHinge * count(model.hinges);
    if (held != needed)
        TRACE(1, "%s: \"%s\" needs %td bars to the chassis, but has %td", modelFile.c_str(),
              upright->name.c_str(), needed, held);
}

}  // namespace

void HighDetailVehicle::Load(VehicleSlot& slot) {
    owner = &slot;
    VehicleDefinition definition;
    GarageSetup setup;
    const VehicleEntry* const entry = GetVehicleEntry(slot.vehicleIndex);
    if (entry && !ReadSlotCar(slot, definition, setup))
        TRACE(1, "Could not open %s", entry->physicsFile.c_str());
    // The setup file is read second, into the same two objects that were passed to ReadSlotCar. A
    // failed read is only logged; the checks in Build decide whether there is a car.
    if (!slot.setupFile.empty() && !definition.Read(slot.setupFile, setup, VehicleDefinition::setupFile))
        TRACE(1, "Could not read setup %s", slot.setupFile.c_str());
    if (!Build(setup, definition, slot.vehicle->graphicsLayout)) {
        Release();
        return;
    }
    ApplyDriverAids();
    if (entry) SetupHead(slot.vehicle->graphicsLayout.eyePoint, entry->headPhysicsFile);
    KeepGoodState();
}

bool HighDetailVehicle::Build(const GarageSetup& setup, VehicleDefinition& definition,
                              const Vehicle::GraphicsLayout& graphics) {
    simTime = 0;
    stepLength = 0.0025;
    pmModelPositionGain = 3600;
    pmModelVelocityGain = 120;
    BindModelBodies(definition.physicsModelFile);
    // The check looks at rearAxle, tank.body and the wheels' bodies, so it must come after
    // BindModelBodies. The layout is built only if the check passes.
    if (!CheckPhysicsFiles(setup, definition) || !BuildChassisLayout(setup, definition, graphics))
        return false;
    TransferDefinition(setup, definition);
    goodBodies.resize(model.bodies.size());
    // Tested before KeepGoodState, so that a state with NaN or infinity is not kept here as the
    // good one.
    if (!IsStateFinite()) {
        TRACE(1, "%s: its numbers give no car that could be computed", definition.fileName.c_str());
        return false;
    }
    KeepGoodState();
    return true;
}

// Files that do not fit together would give a car that explodes: it is not built, and the log says why.
bool HighDetailVehicle::CheckPhysicsFiles(const GarageSetup& setup, const VehicleDefinition& definition) {
    const std::string &modelFile = definition.physicsModelFile, &vehicleFile = definition.fileName;
    bool good = true;
    fault.clear();
    const auto fail = [&](const std::string& file, const std::string& what) {
        TRACE(1, "%s: %s", file.c_str(), what.c_str());
        // Each fault goes to the log, but only the first is stored in fault, because good is still
        // true only then.
        if (good) fault = what;
        good = false;
    };
    if (model.bodies.empty()) {
        if (modelFile.empty())
            fail(vehicleFile, "PhysicalModelFile is missing");
        else
            fault = "the log says what is wrong with " + modelFile;  // its reader has reported it
        // Without bodies, the name checks below would report the parts as missing one by one and
        // hide the real cause.
        return false;
    }
    for (const char* const name : bodyNames) {
        // A rear axle takes the place of rl_spindle and rr_spindle, which may then be absent;
        // rl_wheel and rr_wheel are still needed.
        const bool axleCarries =
            rearAxle && std::string_view(name).starts_with("r") && EndsWithNoCase(name, "_spindle");
        if (!axleCarries && !model.FindBody(name))
            fail(modelFile, FormatText("body \"%s\" is missing", name));
    }
    for (const char* const name : {"fl_steering", "fr_steering"})
        if (!model.FindBar(name)) fail(modelFile, FormatText("bar \"%s\" is missing", name));
    // A wrong link count is only logged; it does not stop the car from being built.
    for (const HighDetailWheel& wheel : wheels) CheckLinks(model, wheel, modelFile);

    // Written as a negated comparison so that NaN fails too; a test for Mass <= 0 would let it
    // pass.
    if (!(definition.Mass > 0)) fail(vehicleFile, "Mass must be above 0");
    if (!(definition.ClutchInertia > 0)) fail(vehicleFile, "ClutchInertia must be above 0");
    if (!(definition.ClutchTorque > 0)) fail(vehicleFile, "ClutchTorque must be above 0");
    if (!(definition.BaulkTorque > 0)) fail(vehicleFile, "BaulkTorque must be above 0");
    if (tank.body && !(definition.FuelTankMotion[0] > 0)) fail(vehicleFile, "FuelTankMotion must be above 0");
    if (definition.engine.torquePoints.empty())
        fail(vehicleFile, "the engine has no torque curve (RPMTorque)");
    // Gear 0 is reverse, so six forward gears mean seven ratios. The loop ends at the first
    // missing ratio and does not run at all if an earlier check has failed.
    for (int gear = 0; gear <= definition.ForwardGears && good; ++gear)
        if (setup.GetGearRatio(GarageSetup::Reverse + gear) == 0)
            fail(definition.gearFile.empty() ? vehicleFile : definition.gearFile,
                 gear == 0 ? std::string("reverse has no ratio") : FormatText("gear %d has no ratio", gear));
    return good;
}

void HighDetailVehicle::SetupHead(const Vec3& eyePoint, std::string_view headFile) {
    const Vec3d neutral = Vec3d(eyePoint) + bodyOrigin;
    if (headBody) {
        headBody->position = chassis->position + chassis->orientation * neutral;
        headBody->SetOrientationAndSpin(chassis->orientation, {});
    }
    head.Load(headBody, headFile, neutral);
    head.Settle(*chassis);
    if (owner) owner->vehicle->graphics->SetupMirrorPlane({});
}

// The readouts are copied first because they need owner, chassis and the wheels' last values,
// which are cleared below. A second call finds owner null and copies nothing.
void HighDetailVehicle::Release() {
    if (owner && chassis && owner->IsPlayer()) {  // what the garage shows of the last run
        GarageSetup::Readouts& shown = PlayerGarageSetup.readouts;
        shown.oilTemperature = float(condition.oilTemperature);
        shown.waterTemperature = float(condition.waterTemperature);
        for (size_t i = 0; i < wheels.size(); ++i) {
            const HighDetailWheel& wheel = wheels[i];
            shown.wheels[i] = {float(wheel.brakeTemperature),
                               float(wheel.discThickness),
                               {float(wheel.treadTemperature[0]), float(wheel.treadTemperature[1]),
                                float(wheel.treadTemperature[2])},
                               float(wheel.tirePressure)};
        }
    }
    head.Reset();
    owner = nullptr;
    // A null chassis is the sign of an empty vehicle: Place, MoveBy and GetDriverHeadPose, among
    // others, return early on it.
    chassis = rearAxle = tank.body = headBody = nullptr;
    steeringGear.bars = {};
    model.Clear();
    savedForces.clear();
    goodBodies.clear();
    autopitActive = false;
    pathWaypoint = recoveryWaypoint = {};
    substepDebt = 0;
    for (HighDetailWheel& wheel : wheels) wheel.Reset();
    for (AntiSwayBar& bar : antiSway) bar.setting.Reset();
    brakeSystem.biasSetting.Reset();
    engine.Reset();
    // In kelvin: 293.15 is 20 degrees Celsius. Set after the resets, so that these values stand
    // whatever the resets leave.
    condition.oilTemperature = condition.waterTemperature = 293.15;
    for (HighDetailWheel& wheel : wheels) {
        wheel.brakeTemperature = 293.15, wheel.discThickness = 0.028;
        wheel.treadTemperature.fill(359.85);
        wheel.tirePressure = 155;
    }
}
