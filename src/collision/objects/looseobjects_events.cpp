// The states of loose objects as events: for the replay, for other players, and back from both.
#include "camera/replay/replayman.h"
#include "collision/objects/collisionobject.h"
#include "collision/objects/looseobjects.h"
#include "collision/objects/objectposes.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "multiplayer/netcomm.h"
#include "vehicle/vehicle.h"

namespace {

static_assert(int(ObjectKind::cone) == LocationEvent::Cone && int(ObjectKind::part) == LocationEvent::Part);

// The payload: int16 index within the kind, packed position, orientation and velocity, three int16 of angular
// momentum.
constexpr int indexOffset = 0, positionOffset = 2, orientationOffset = 10, velocityOffset = 14,
              momentumOffset = 18, payloadSize = 24;
constexpr float momentumUnit = 1.0f / 128;  // kg m2/s

float lastFullPosting = 0;   // s of simulation time
bool recordedShown = false;  // the replay view has moved what is seen of the objects

Matrix33 ToFloat(const Matrix33d& m) {
    Matrix33 result;
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column) result[row][column] = float(m[row][column]);
    return result;
}

void ReportSkewed(const Quaternion& quaternion, const Matrix33& orientation) {
    constexpr float half = 0.7078f;  // a little more than the two largest parts can both have
    const int large = (std::fabs(quaternion.w) > half) + (std::fabs(quaternion.x) > half) +
                      (std::fabs(quaternion.y) > half) + (std::fabs(quaternion.z) > half);
    if (large < 2) return;
    for (int i = 0; i < 9; ++i) TRACE(1, "Ori4Byte DCM[%d] = %f", i, double(orientation[i / 3][i % 3]));
}

CollisionObject* FindObject(const GameEvent& event) {
    if (event.type > LocationEvent::Part || event.payloadLength < payloadSize) return nullptr;
    return collisionObjects.Find(ObjectKind(event.type), event.Get<int16_t>(indexOffset));
}

Vec3 GetPosition(const GameEvent& event) {
    return UnpackPosition({event.Get<uint32_t>(positionOffset), event.Get<uint32_t>(positionOffset + 4)});
}
Vec3 GetAngles(const GameEvent& event) {
    return QuaternionToEuler(UnpackOrientation(event.Get<uint32_t>(orientationOffset)));
}

CollisionObjectState ReadState(const GameEvent& event) {
    CollisionObjectState state;
    state.time = event.time;
    state.position = Vec3d(GetPosition(event));
    state.velocity = Vec3d(UnpackVelocity(event.Get<uint32_t>(velocityOffset)));
    state.orientation.SetEuler(Vec3d(GetAngles(event)));
    for (int axis = 0; axis < 3; ++axis)
        state.angularMomentum[axis] =
            double(event.Get<int16_t>(momentumOffset + 2 * axis)) * double(momentumUnit);
    return state;
}

}  // namespace

void PostCollisionObjectState(CollisionObject& entry) {
    const Delivery delivery = std::exchange(entry.delivery, Delivery::local);
    const pTavik::pmRigidBody& body = entry.loose->body;
    const Matrix33 orientation = ToFloat(body.orientation);
    const Quaternion quaternion = Matrix33ToQuaternion(orientation);
    const PackedPosition position = PackPosition(Vec3(body.position));
    const ShortVec3 momentum = RoundVec3ToShort(Vec3(body.angularMomentum));

    const EventHandle event = eventQueues->stepB.AddEvent();
    event->Init(delivery, EventCategory::location, float(entry.loose->stateTime), int(entry.kind),
                payloadSize);
    event->Put(indexOffset, entry.index);
    event->Put(positionOffset, position[0]);
    event->Put(positionOffset + 4, position[1]);
    event->Put(orientationOffset, PackOrientation(quaternion));
    event->Put(velocityOffset, PackVelocity(Vec3(body.velocity)));
    event->Put(momentumOffset, momentum.x);
    event->Put(momentumOffset + 2, momentum.y);
    event->Put(momentumOffset + 4, momentum.z);
    ReportSkewed(quaternion, orientation);
}

void PostCollisionObjectStates() {
    constexpr float interval = 0.25f;  // s
    const float now = float(game->GetSimTime());
    const bool all = replayMan->state == ReplayMan::recording && std::fabs(now - lastFullPosting) > interval;
    if (all) lastFullPosting = now;
    for (CollisionObject* entry : collisionObjects.active)
        if (entry->loose && (all || entry->delivery != Delivery::local)) PostCollisionObjectState(*entry);
}

void ApplyReceivedObjectState(const GameEvent& event) {
    CollisionObject* const entry = FindObject(event);
    if (!entry) return;
    const bool isPart = collisionObjects.IsVehiclePart(*entry);
    const VehicleSlot* const player = dynMan->GetPlayerSlot();
    if (IsNetworkGame() && !isPart && !(player && event.slot == player->index)) return;
    if (!entry->loose->instance) return;
    if (isPart) {
        const auto [slot, part] = GetVehiclePartPlace(*entry);
        // The host has put the sender's slot into the event: a client can only take parts off its own
        // vehicle.
        if (event.slot != GameEvent::noSlot && event.slot != slot) return;
        if (!entry->IsActive()) SetUpLooseObject(*entry);
        dynMan->slots[size_t(slot)].vehicle->DetachPart(part);
    }
    ApplyCollisionObjectState(*entry, ReadState(event));
}

void ApplyRecordedObjectState(const GameEvent& event) {
    const CollisionObject* const entry = FindObject(event);
    if (!entry || !entry->loose->instance) return;
    objectPoses.PublishRecorded(*entry->loose, GetPosition(event), GetAngles(event));
    recordedShown = true;
}

Vec3 GetRecordedObjectSpin(const GameEvent& event) {
    const CollisionObject* const entry = FindObject(event);
    if (!entry) return {};
    const CollisionObjectState state = ReadState(event);
    Vec3d spin = state.orientation.TransposeTimes(state.angularMomentum);
    for (int axis = 0; axis < 3; ++axis) spin[axis] *= entry->loose->body.inverseInertia[axis];
    return Vec3(spin);
}

void ExtrapolateObjectsForReplay() {
    if (replayMan->viewActive || !std::exchange(recordedShown, false)) return;
    const auto isSeenOfVehicle = [](const CollisionObject& entry) {
        constexpr uint8_t off = 1;
        if (!collisionObjects.IsVehiclePart(entry)) return false;
        const auto [slot, part] = GetVehiclePartPlace(entry);
        return dynMan->slots[size_t(slot)].vehicle->partStates[size_t(part)] != off;
    };
    const double now = game->GetSimTime();
    for (CollisionObjects::Kind& kind : collisionObjects.kinds)
        for (CollisionObject& entry : kind.entries)
            if (entry.loose->instance && !isSeenOfVehicle(entry))
                objectPoses.Publish(*entry.loose, entry.IsActive() ? entry.loose->stateTime : now);
}
