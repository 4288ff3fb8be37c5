// The loose objects beside the track and the parts that come off vehicles, for the other rooms.
#pragma once

#include <array>

#include "foundation/vector.h"

class Instance;
struct GameEvent;
struct PartMassInertia;

void LoadCollisionObjects();  // to be called before the vehicles are loaded
void PlaceCollisionObjects();
void ReleaseCollisionObjects();

// A slot's vehicle takes part in the collision pass from `ActivateVehicleEntry` to `DeactivateVehicleEntry`.
void ActivateVehicleEntry(int slot);
void DeactivateVehicleEntry(int slot);

// --- parts of vehicles, numbered as in `Vehicle::partStates` --------------------------------------
using VehiclePartInstances = std::array<Instance*, 18>;
// Sets the instances that show the parts: null for a part that the vehicle lacks. All must be null before the
// vehicle is unloaded.
void AttachVehiclePartInstances(int slot, const VehiclePartInstances& instances);

struct PartLaunch {
    float time = 0;  // s of simulation time
    Vec3d position, velocity;
    Matrix33d orientation;
    Vec3d angularVelocity;  // rad/s, world
};
void SpawnVehiclePart(int slot, int part, const PartMassInertia& properties, const PartLaunch& launch);
void RemoveVehiclePart(int slot, int part);  // called when the part is on the vehicle again

// --- Location events 0 to 5, simulation thread ----------------------------------------------------
void PostCollisionObjectStates();                                  // every step
void ApplyReceivedObjectState(const GameEvent& event);             // of a part that another's car has lost
void ApplyRecordedObjectState(const GameEvent& event);             // shows the state in the replay view
[[nodiscard]] Vec3 GetRecordedObjectSpin(const GameEvent& event);  // rad/s about the object's own axes
void ExtrapolateObjectsForReplay();  // once the replay view has ended: shows the live objects again

void UpdateObjectGraphics(double now);  // main thread, every frame: puts instances where their objects are
