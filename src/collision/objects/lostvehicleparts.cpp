// Wheels, wings and other parts that have come off a vehicle lie on the track as objects of their own.
#include "collision/objects/collisionobject.h"
#include "collision/objects/looseobjects.h"
#include "collision/objects/objectposes.h"
#include "collision/objects/searchgrid.h"
#include "game/settings/plrfile.h"
#include "physics/freerotation.h"
#include "vehicledata/definition/damagedefinition.h"

namespace {

// A part whose definition gives no mass or no inertia keeps that of its kind, since it could not move
// without.
void ApplyPartProperties(const PartMassInertia& properties, LooseObjectBody& loose) {
    const auto& [x, y, z] = properties.inertia;
    if (properties.mass > 0) loose.body.SetMass(double(properties.mass));
    if (x > 0 && y > 0 && z > 0) loose.body.SetInertia(Vec3d(Vec3(x, y, z)));
    loose.spring = double(properties.collision[0]);
    loose.damper = double(properties.collision[1]);
    loose.friction = double(properties.collision[2]);
}

}  // namespace

void AttachVehiclePartInstances(int slot, const VehiclePartInstances& instances) {
    for (size_t part = 0; part < instances.size(); ++part)
        if (CollisionObject* const entry = FindVehiclePart(slot, int(part))) {
            if (!instances[part]) RemoveVehiclePart(slot, int(part));
            entry->loose->SetInstance(instances[part]);
        }
}

void SpawnVehiclePart(int slot, int part, const PartMassInertia& properties, const PartLaunch& launch) {
    CollisionObject* const entry = FindVehiclePart(slot, part);
    if (!entry || !entry->loose->instance) return;
    LooseObjectBody& loose = *entry->loose;
    SetUpLooseObject(*entry);
    ApplyPartProperties(properties, loose);
    loose.restTime = double(launch.time + playerFile->partsDuration);

    const Vec3d momentum =
        RotatedDiagonalTimes(launch.orientation, loose.body.inertia, launch.angularVelocity);
    ApplyCollisionObjectState(*entry,
                              {launch.time, launch.position, launch.velocity, launch.orientation, momentum});
    entry->delivery = Delivery::reliable;
}

void RemoveVehiclePart(int slot, int part) {
    CollisionObject* const entry = FindVehiclePart(slot, part);
    if (!entry) return;
    DeactivateCollisionObject(*entry);
    searchGrid->RemoveResting(*entry);
    entry->delivery = Delivery::local;
}
