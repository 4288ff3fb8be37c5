// What takes part in the collision pass: every loose object and every vehicle has an entry. Active ones are
// stepped and tested in each pass; resting ones wait in the search grid until something hits them.
#pragma once

#include <array>
#include <vector>

#include "collision/objects/looseobjectbody.h"
#include "game/events/gameevent.h"
#include "game/vehicleslot.h"

class KeyValueNode;
class Scene;

// The kinds of loose objects are also the types of their Location events.
enum class ObjectKind : uint8_t { cone, post, sign, wheel, wing, part, vehicle };
constexpr size_t looseKindCount = 6;

struct CollisionObject {
    int32_t activeIndex = -1;  // place in the active list, -1 at rest
    uint32_t queryKey = 0;     // of the last search that met it
    ObjectKind kind = ObjectKind::vehicle;
    int16_t index = -1;  // number within its kind; a vehicle has its slot's
    // How its next state event is sent: when a part has come off a vehicle, to all players.
    Delivery delivery = Delivery::local;
    ObjectSphere sphere;
    LooseObjectBody* loose = nullptr;  // set for a loose object, else `vehicle` is
    Vehicle* vehicle = nullptr;

    bool IsActive() const { return activeIndex >= 0; }
};

// The pose and motion that an object takes on.
struct CollisionObjectState {
    float time = 0;  // s of simulation time
    Vec3d position, velocity;
    Matrix33d orientation;
    Vec3d angularMomentum;  // kg m2/s, world
};

struct CollisionObjects {
    struct Kind {
        size_t reserve = 0;  // number of the first entries, which are for the parts of vehicles
        std::vector<CollisionObject> entries;
        std::vector<LooseObjectBody> bodies;
    };
    std::array<Kind, looseKindCount> kinds;
    std::array<CollisionObject, VehicleSlot::count> vehicles;
    std::vector<CollisionObject*> active;

    CollisionObject* Find(ObjectKind kind, int index);  // finds a loose object; null beyond their count
    bool IsVehiclePart(const CollisionObject& entry) const {
        return entry.loose && size_t(entry.index) < kinds[size_t(entry.kind)].reserve;
    }
};
inline CollisionObjects collisionObjects;

// A vehicle's part is numbered as in `Vehicle::partStates`.
struct VehiclePartPlace {
    int slot, part;
};
[[nodiscard]] VehiclePartPlace GetVehiclePartPlace(const CollisionObject& entry);
[[nodiscard]] CollisionObject* FindVehiclePart(int slot, int part);  // null while no track is loaded

void ActivateCollisionObject(CollisionObject& entry);
void DeactivateCollisionObject(CollisionObject& entry);
// Posts two states of a resting object that is about to move, for the replay alone: they show that it stood
// still until now.
void WakeCollisionObject(CollisionObject& entry, float time);
// Gives a loose object this pose and motion. Also wakes and activates it.
void ApplyCollisionObjectState(CollisionObject& entry, const CollisionObjectState& state);

// The instances of a scene that are loose objects, by kind, in the order in which its file names them. So an
// object has the same number on every machine. An object that this machine's settings leave out has a null
// pointer.
using LooseInstances = std::array<std::vector<Instance*>, looseKindCount>;
[[nodiscard]] LooseInstances FindLooseInstances(const Scene& scene, const std::string& sceneFile);
// Applies the properties that a mod gives to objects by name. Each key counts for all names that begin with
// it, and longer keys override shorter ones.
void ApplyNamedProperties(LooseObjectBody& loose, const std::string& name, const KeyValueNode& keys);
// Gives an object the properties of its kind, then those that the mod has for its name, and builds its
// collision mesh.
void SetUpLooseObject(CollisionObject& entry);
void PostCollisionObjectState(CollisionObject& entry);
