// Reads a prototype car from the sections of its physics file that the physics editor would write.
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/vehicleslot.h"
#include "physics/systemfile.h"
#include "vehicle/prototype/protovehicle.h"

namespace {

// In the order of parts.corners: the index of a name is that of its corner.
constexpr const char* cornerNames[] = {"FL", "FR", "RL", "RR"};

template <class Object>
Object* FindByName(const std::vector<std::unique_ptr<Object>>& list, std::string_view name) {
    // Case doesn't matter, and of two objects with the same name the first is found. The list
    // keeps ownership; the pointer holds until the object is removed, even if the list grows.
    for (const auto& object : list)
        if (TextEqualNoCase(object->name, name)) return object.get();
    return nullptr;
}

}  // namespace

// One rigid body section is enough, and the search stops there. A file that can't be opened counts
// as no prototype.
bool DescribesProtoVehicle(std::string_view physicsFile) {
    pTavik::pmSystemReader file;
    if (!file.Open(physicsFile)) return false;
    while (file.NextSection())
        if (file.IsSection("[RigidBody]")) return true;
    return false;
}

pTavik::pmRigidBody* ProtoVehicle::FindBody(std::string_view name) const { return FindByName(bodies, name); }

pTavik::pmBaseConstraint* ProtoVehicle::FindConstraint(std::string_view name) const {
    return FindByName(constraints, name);
}

// Starts from an empty vehicle and goes back to one if the file can't be read or a part is
// missing, so `slot` is set only after a full load. An upgraded physics file comes before the
// car's own.
void ProtoVehicle::Load(VehicleSlot& owner) {
    Release();
    const VehicleEntry* const entry = GetVehicleEntry(owner.vehicleIndex);
    const std::string ownFile = entry ? entry->physicsFile : "";
    if (!Read(owner.upgradedPhysicsFile.empty() ? ownFile : owner.upgradedPhysicsFile, ownFile) ||
        !FindParts(ownFile))
        return Release();
    slot = &owner;
    // Copies the bodies as the file places them.
    for (const auto& body : bodies) lastPlaced.push_back(*body);
}

// `parts` points into the lists, so it is reset before they are cleared. The lists go from user to
// used: subsystems refer to constraints, and constraints to bodies.
void ProtoVehicle::Release() {
    slot = nullptr;
    parameters = {};
    subStepCount = 0;
    subStepLength = modelTime = 0;
    parts = {};
    subsystems.clear();
    constraints.clear();
    bodies.clear();
    staticWorld = pTavik::MakeStaticBody();
    lastPlaced.clear();
    hasFlownApart = false;
}

// Reads the file in one pass and finds objects by name among those read so far. A body must
// therefore come before its constraints, and a constraint before its subsystem. Sections of other
// kinds are passed over.
bool ProtoVehicle::Read(std::string_view fileName, std::string_view ownFile) {
    pTavik::pmSystemReader file;
    if (!file.Open(fileName)) {
        TRACE(1, "Could not open %s", std::string(fileName).c_str());
        return false;
    }
    // The reader goes by the name of the car's own file from here on, even when an upgraded one is
    // open.
    file.SetName(ownFile);
    const auto findBody = [this](std::string_view name) { return FindBody(name); };
    const auto findConstraint = [this](std::string_view name) { return FindConstraint(name); };
    while (file.NextSection()) {
        if (file.IsSection("[SystemParameters]")) {
            for (bool editorsOwn = false; file.NextKey();) {
                file.TakeParameter(parameters, -HUGE_VAL);
                file.Take("OffsetsStayLocal", editorsOwn);
            }
            // The rate is rounded up to whole sub-steps of the game's step.
            const double rate = std::max(std::trunc(parameters.SampleRate), 0.0);
            // With 100 game steps a second, a rate of 1050 needs 10.5 sub-steps, so it gets 11 of
            // 1/1100 s each. A rate of 0 or less gives none, and the length stays 0 rather than
            // dividing by it.
            subStepCount = uint32_t(std::ceil(rate / Game::stepsPerSecond));
            subStepLength = subStepCount > 0 ? 1.0 / (subStepCount * Game::stepsPerSecond) : 0;
        } else if (file.IsSection("[RigidBody]")) {
            bodies.push_back(file.ReadBody());
        } else if (file.IsSection("[Constraint]")) {
            // A constraint the reader can't make is left out; if it was a needed one, FindParts
            // reports it.
            if (auto constraint = file.ReadConstraint(findBody, staticWorld, subStepLength))
                constraints.push_back(std::move(constraint));
        } else if (file.IsSection("[Subsystem]")) {
            subsystems.push_back(file.ReadSubsystem(findConstraint));
        }
    }
    // The file may give the rate after its constraints: they have got a wrong step length then.
    for (const auto& constraint : constraints)
        constraint->SetScalarParam(Constraint::StepLength, subStepLength);
    return true;
}

// Collects the names of all missing parts before it answers, so that one trace line tells
// everything the file lacks.
bool ProtoVehicle::FindParts(std::string_view fileName) {
    std::string missing;
    const auto need = [&](const auto& list, const std::string& name) {
        auto* const part = FindByName(list, name);
        if (!part) missing += " \"" + name + "\"";
        return part;
    };
    parts.chassis = need(bodies, "rear chassis");
    for (size_t i = 0; i < parts.corners.size(); ++i) {
        const std::string name = cornerNames[i];
        // The hub is optional: without one the wheel takes its place, so later code needs no test
        // for it.
        Body *const wheel = need(bodies, name + " wheel"), *const hub = FindBody(name + " hub");
        parts.corners[i] = {wheel, hub ? hub : wheel, need(constraints, name + " hinge")};
    }
    parts.rack = need(constraints, "rack balljoint");
    parts.crankshaft = need(constraints, "crankshaft hinge");
    // Finding the crankshaft hinge isn't enough: it must also have a rigid second body and a local
    // axis. A missing hinge is already in the list, and the first test keeps it from being used.
    if (parts.crankshaft &&
        !(parts.crankshaft->GetBodyBRigid() && parts.crankshaft->GetVectorParam(Constraint::LocalAxisA)))
        missing += " an axis between two rigid bodies in \"crankshaft hinge\"";
    if (!missing.empty())
        TRACE(1, "%s: the prototype lacks%s", std::string(fileName).c_str(), missing.c_str());
    return missing.empty();
}
