// Finds the loose objects of a track and gives them the properties of their kind and their name.
#include <cstdlib>
#include <map>

#include "collision/objects/collisionobject.h"
#include "collision/objects/collisionpass.h"
#include "collision/objects/instancevertices.h"
#include "collision/objects/looseobjects.h"
#include "collision/objects/objectposes.h"
#include "collision/objects/searchgrid.h"
#include "content/catalogue/trackcatalogue.h"
#include "foundation/keyvalue.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "scene/files/scenefilereader.h"
#include "scene/scene.h"
#include "vehicle/vehicle.h"
#include "world/vidman.h"

namespace {

struct KindProperties {
    std::string_view prefix;  // of the instances' names
    size_t reserve;           // number of such parts on each vehicle
    double mass;              // kg
    Vec3d inertia;            // kg m2, about the body's axes
    double spring, damper, friction;
    float boxShare;  // the argument of `CentreInstance`
};
constexpr std::array<KindProperties, looseKindCount> kindProperties{{
    {"CONE", 0, 2.5, {0.25, 0.2, 0.25}, 1425.6, 72, 0.8, 0.7f},
    {"POST", 0, 1.2, {0.5, 0.1, 0.5}, 400, 40, 0.8, 0.7f},
    {"SIGN", 0, 5, {4, 2, 6}, 1024, 44.8, 0.7, 0.35f},
    {"WHEEL", 4, 15, {0.7, 0.5, 0.5}, 5625, 45, 1, 0},
    {"WING", 2, 10, {1, 0.5, 1.5}, 3600, 60, 0.6, 0},
    {"PART", 12, 10, {1, 0.5, 1.5}, 3600, 60, 0.6, 0},
}};

int FindKind(std::string_view instanceName) {
    for (size_t kind = 0; kind < looseKindCount; ++kind)
        if (StartsWithNoCase(instanceName, kindProperties[kind].prefix)) return int(kind);
    return -1;
}

// --- properties -----------------------------------------------------------------------------------

void SetUpKindDefaults(ObjectKind kind, LooseObjectBody& loose) {
    const KindProperties& properties = kindProperties[size_t(kind)];
    Vec3d inertia = properties.inertia;
    if (kind == ObjectKind::sign) {
        loose.linearDrag = loose.angularDrag = 0.005;
        if (loose.instance) {  // the inertia of a solid box as large as the instance
            const FloatBox box = GetVertexBox(*loose.instance);
            Vec3d squares;
            for (int axis = 0; axis < 3; ++axis) {
                const double size = double(box.max[axis]) - double(box.min[axis]);
                squares[axis] = size * size * properties.mass / 12;
            }
            inertia = {squares.y + squares.z, squares.x + squares.z, squares.x + squares.y};
        }
    }
    if (kind == ObjectKind::wheel) loose.awakeSpan = 50;
    loose.restTime = LooseObjectBody::never;
    loose.isVehiclePart = properties.reserve > 0;
    loose.body.SetMass(properties.mass);
    loose.body.SetInertia(inertia);
    loose.spring = properties.spring;
    loose.damper = properties.damper;
    loose.friction = properties.friction;
}

// Changes a value as the mod's file asks: 0 keeps it, a negative number multiplies it, any other replaces it.
void Change(double& value, double by) {
    if (by < 0) value *= -by;
    if (by > 0) value = by;
}

// Up to seven numbers in parentheses: mass, inertia, spring, damper, friction. False without any.
bool ApplyProperties(std::string_view text, LooseObjectBody& loose) {
    double values[7] = {};
    const std::string copy(TrimBlanks(text));
    const char* at = copy.c_str();
    if (*at++ != '(') return false;
    int count = 0;
    for (char* end = nullptr; count < 7; ++count, at = end) {
        if (count > 0) {
            while (*at == ' ' || *at == '\t') ++at;
            if (*at++ != ',') break;
        }
        values[count] = std::strtod(at, &end);
        if (end == at) break;
        if (!std::isfinite(values[count])) values[count] = 0;
    }
    if (count == 0) return false;
    double mass = loose.body.mass;
    Vec3d inertia = loose.body.inertia;
    Change(mass, values[0]);
    for (int axis = 0; axis < 3; ++axis) Change(inertia[axis], values[1 + axis]);
    loose.body.SetMass(mass);
    loose.body.SetInertia(inertia);
    Change(loose.spring, values[4]);
    Change(loose.damper, values[5]);
    Change(loose.friction, values[6]);
    return true;
}

void ReportProperties(const std::string& key) {
    TRACE(1, "Found loose object key \"%s\" but no properties were found (forget the opening paranthesis?)",
          key.c_str());
    TRACE(1,
          "Correct format: %s = ( <mass>, <inertia x>, <inertia y>, <inertia z>, <spring>, <damper>, "
          "<friction>",
          key.c_str());
    TRACE(1, "Value 0.0 will leave defaults, negative numbers act as negative multipliers of defaults");
}

// --- loading --------------------------------------------------------------------------------------

LooseInstances FindTrackInstances() {
    const TrackEntry* const track = GetCurrentTrackEntry();
    if (!vidMan->trackScene) return {};
    if (!track) return FindLooseInstances(*vidMan->trackScene, {});
    const FolderArchives archives(StripToFolder(track->path));
    return FindLooseInstances(*vidMan->trackScene, track->path + ".scn");
}

void LoadKind(ObjectKind kind, const std::vector<Instance*>& instances) {
    CollisionObjects::Kind& list = collisionObjects.kinds[size_t(kind)];
    const KindProperties& properties = kindProperties[size_t(kind)];
    list.reserve = properties.reserve * VehicleSlot::count;
    constexpr size_t limit = 32768;  // the events have 15 bits for an object's number
    list.entries.resize(std::min(list.reserve + instances.size(), limit));
    list.bodies.resize(list.entries.size());
    for (size_t i = 0; i < list.entries.size(); ++i) {
        CollisionObject& entry = list.entries[i];
        LooseObjectBody& loose = list.bodies[i];
        entry.kind = kind;
        entry.index = int16_t(i);
        entry.loose = &loose;
        loose.instance = i < list.reserve ? nullptr : instances[i - list.reserve];
        if (!loose.instance) continue;
        if (properties.boxShare > 0) CentreInstance(*loose.instance, properties.boxShare);
        SetUpLooseObject(entry);
        loose.position = Vec3d(loose.instance->GetPosition());
        loose.angles = Vec3d(loose.instance->GetOrientation());
    }
}

}  // namespace

void ApplyNamedProperties(LooseObjectBody& loose, const std::string& name, const KeyValueNode& keys) {
    constexpr size_t shortestKey = 3;
    for (size_t length = std::min(shortestKey, name.size()); length <= name.size(); ++length)
        for (const auto& node : keys.children)
            if (TextEqualNoCase(node->name, std::string_view(name).substr(0, length)) &&
                !ApplyProperties(node->value.value_or(""), loose))
                ReportProperties(node->name);
}

LooseInstances FindLooseInstances(const Scene& scene, const std::string& sceneFile) {
    constexpr size_t longestName = 31;  // an instance keeps no more of its name
    LooseInstances lists;
    std::multimap<std::string, size_t> places;  // index in `lists` of each name in the file
    SceneFileReader reader;
    if (reader.Open(sceneFile))
        for (SceneFileReader::Kind line; (line = reader.ReadLine()) != SceneFileReader::endOfFile;) {
            std::string name;
            if (line == SceneFileReader::empty || !reader.ReadWord("INSTANCE", name)) continue;
            const int kind = FindKind(name);
            if (kind < 0) continue;
            places.emplace(UpperCase(name.substr(0, longestName)), lists[size_t(kind)].size());
            lists[size_t(kind)].push_back(nullptr);
        }
    for (Instance* const instance : scene.ListInstances()) {
        const int kind = instance->IsMoveable() ? FindKind(instance->name) : -1;
        if (kind < 0) continue;
        std::vector<Instance*>& list = lists[size_t(kind)];
        const auto place = places.lower_bound(instance->name);
        if (place != places.end() && place->first == instance->name) {
            list[place->second] = instance;
            places.erase(place);
        } else {
            list.push_back(instance);
        }
    }
    return lists;
}

void SetUpLooseObject(CollisionObject& entry) {
    LooseObjectBody& loose = *entry.loose;
    SetUpKindDefaults(entry.kind, loose);
    if (!loose.instance) return;
    if (const KeyValueNode* const keys = GetSeasonRacesNode())
        ApplyNamedProperties(loose, loose.instance->name, *keys);
    loose.BuildCollisionMesh();
}

void LoadCollisionObjects() {
    ReleaseCollisionObjects();
    for (size_t slot = 0; slot < collisionObjects.vehicles.size(); ++slot) {
        CollisionObject& entry = collisionObjects.vehicles[slot];
        entry.index = int16_t(slot);
        entry.vehicle = dynMan->slots[slot].vehicle.get();
    }
    const LooseInstances instances = FindTrackInstances();
    for (size_t kind = 0; kind < looseKindCount; ++kind) LoadKind(ObjectKind(kind), instances[kind]);
    PlaceCollisionObjects();
}

void ReleaseCollisionObjects() {
    objectPoses.Clear();
    ForgetContacts();
    searchGrid->Clear();
    collisionObjects = {};
}
