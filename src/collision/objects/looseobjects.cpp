// The life of collision objects: at rest, hit, moving, at rest again.
#include "collision/objects/looseobjects.h"

#include "collision/objects/collisionobject.h"
#include "collision/objects/objectposes.h"
#include "collision/objects/searchgrid.h"
#include "vehicledata/definition/damagedefinition.h"

namespace {

// How the parts 0 to 17 of a vehicle are spread over the kinds.
struct PartRange {
    ObjectKind kind;
    int first, count;
};
constexpr PartRange partRanges[] = {
    {ObjectKind::wheel, 0, 4}, {ObjectKind::wing, 4, 2}, {ObjectKind::part, 6, 12}};

void PlaceCollisionObject(CollisionObject& entry) {
    entry.sphere = entry.loose->Place();
    DeactivateCollisionObject(entry);
    searchGrid->RemoveResting(entry);
    if (entry.loose->instance) searchGrid->AddResting(entry);
    entry.delivery = Delivery::local;
}

}  // namespace

// --- finding --------------------------------------------------------------------------------------

CollisionObject* CollisionObjects::Find(ObjectKind kind, int index) {
    auto& entries = kinds[size_t(kind)].entries;
    return index >= 0 && size_t(index) < entries.size() ? &entries[size_t(index)] : nullptr;
}

VehiclePartPlace GetVehiclePartPlace(const CollisionObject& entry) {
    for (const PartRange& range : partRanges)
        if (range.kind == entry.kind)
            return {entry.index / range.count, range.first + entry.index % range.count};
    return {-1, -1};
}

CollisionObject* FindVehiclePart(int slot, int part) {
    if (slot < 0 || slot >= VehicleSlot::count) return nullptr;
    for (const PartRange& range : partRanges)
        if (part >= range.first && part < range.first + range.count)
            return collisionObjects.Find(range.kind, slot * range.count + part - range.first);
    return nullptr;
}

// --- at rest and active ---------------------------------------------------------------------------

void ActivateCollisionObject(CollisionObject& entry) {
    if (entry.IsActive()) return;
    entry.activeIndex = int32_t(collisionObjects.active.size());
    collisionObjects.active.push_back(&entry);
    searchGrid->RemoveResting(entry);
}

void DeactivateCollisionObject(CollisionObject& entry) {
    if (!entry.IsActive()) return;
    CollisionObject* const last = collisionObjects.active.back();
    collisionObjects.active[size_t(entry.activeIndex)] = last;
    last->activeIndex = entry.activeIndex;
    collisionObjects.active.pop_back();
    entry.activeIndex = -1;
    if (entry.loose) searchGrid->AddResting(entry);
}

void WakeCollisionObject(CollisionObject& entry, float time) {
    if (!entry.loose) return;
    LooseObjectBody& loose = *entry.loose;
    entry.delivery = Delivery::local;
    if (double(time) == loose.stateTime) return;
    constexpr double longestRest = 5;  // s
    constexpr float lead = 0.01f;      // s
    const auto post = [&](double stateTime) {
        loose.stateTime = stateTime;
        loose.awakeUntil = stateTime + loose.awakeSpan;
        PostCollisionObjectState(entry);
    };
    post(std::max(std::min(loose.stateTime, double(time)), double(time) - longestRest));
    post(double(time - lead));
}

void ApplyCollisionObjectState(CollisionObject& entry, const CollisionObjectState& state) {
    if (!entry.loose || !state.position.IsFinite() || !state.velocity.IsFinite() ||
        !state.angularMomentum.IsFinite())
        return;
    // Waking posts the pose in which the object lay. A part that has just come off a vehicle had none.
    if (!entry.IsActive() && !collisionObjects.IsVehiclePart(entry)) WakeCollisionObject(entry, state.time);
    LooseObjectBody& loose = *entry.loose;
    loose.stateTime = double(state.time);
    loose.awakeUntil = loose.stateTime + loose.awakeSpan;
    entry.sphere.centre = Vec3(state.position);
    loose.body.velocity = state.velocity;
    loose.body.angularMomentum = state.angularMomentum;
    loose.body.SetPose(state.orientation, state.position);
    objectPoses.Publish(loose, loose.stateTime);
    ActivateCollisionObject(entry);
}

void PlaceCollisionObjects() {
    objectPoses.Clear();
    for (CollisionObjects::Kind& kind : collisionObjects.kinds)
        for (size_t i = kind.reserve; i < kind.entries.size(); ++i) PlaceCollisionObject(kind.entries[i]);
}

// --- vehicles and their parts ---------------------------------------------------------------------

void ActivateVehicleEntry(int slot) { ActivateCollisionObject(collisionObjects.vehicles[size_t(slot)]); }
void DeactivateVehicleEntry(int slot) { DeactivateCollisionObject(collisionObjects.vehicles[size_t(slot)]); }
