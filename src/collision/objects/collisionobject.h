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

// The loose ones are also the types of their Location events.
enum class ObjectKind : uint8_t { cone, post, sign, wheel, wing, part, vehicle };
constexpr size_t looseKindCount = 6;

struct CollisionObject {
    int32_t activeIndex = -1;  // in the active list
    uint32_t queryKey = 0;     // of the last search that met it
    ObjectKind kind = ObjectKind::vehicle;
    int16_t index = -1;  // within its kind; a vehicle's is its slot's
    // Of its next state event: that a part has come off a vehicle is told to all.
    Delivery delivery = Delivery::local;
    ObjectSphere sphere;
    LooseObjectBody* loose = nullptr;  // one of the two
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
        size_t reserve = 0;  // the first ones are the parts of the vehicles
        std::vector<CollisionObject> entries;
        std::vector<LooseObjectBody> bodies;
    };
    std::array<Kind, looseKindCount> kinds;
    std::array<CollisionObject, VehicleSlot::count> vehicles;
    std::vector<CollisionObject*> active;

    CollisionObject* Find(ObjectKind kind, int index);  // a loose one; none beyond their count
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
[[nodiscard]] CollisionObject* FindVehiclePart(int slot, int part);  // none while no track is loaded

void ActivateCollisionObject(CollisionObject& entry);
void DeactivateCollisionObject(CollisionObject& entry);
// Posts that it stood still and then began to move, for replays and other players.
void WakeCollisionObject(CollisionObject& entry, float time);
// Wakes and activates it too.
void ApplyCollisionObjectState(CollisionObject& entry, const CollisionObjectState& state);

// The instances of a scene that are loose objects, by kind, in the order in which its file names them: so an
// object has the same number on every machine, whatever its settings leave out. None stands for one that is
// left out.
using LooseInstances = std::array<std::vector<Instance*>, looseKindCount>;
[[nodiscard]] LooseInstances FindLooseInstances(const Scene& scene, const std::string& sceneFile);
// What a mod gives the objects whose name begins with one of its keys; longer keys have the last word.
void ApplyNamedProperties(LooseObjectBody& loose, const std::string& name, const KeyValueNode& keys);
// The properties of its kind, then those that the mod gives objects of its name, and its collision mesh.
void SetUpLooseObject(CollisionObject& entry);
void PostCollisionObjectState(CollisionObject& entry);
