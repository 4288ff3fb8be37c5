// The states of loose objects as events: for the replay, for other players, and back from both.
#include "camera/replay/replayman.h"
#include "collision/objects/collisionobject.h"
#include "collision/objects/looseobjects.h"
#include "collision/objects/objectposes.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/events/locationstate.h"
#include "game/game.h"
#include "multiplayer/netcomm.h"
#include "vehicle/vehicle.h"

namespace {

static_assert(int(ObjectKind::cone) == LocationEvent::Cone && int(ObjectKind::part) == LocationEvent::Part);

float lastFullPosting = 0;   // s of simulation time
bool recordedShown = false;  // whether the replay view has moved the objects' instances

Matrix33 ToFloat(const Matrix33d& m) {
    Matrix33 result;
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column) result[row][column] = float(m[row][column]);
    return result;
}

void ReportSkewed(const Quaternion& quaternion, const Matrix33& orientation) {
    constexpr float half = 0.7078f;  // a unit quaternion has at most one part that is larger
    const int large = (std::fabs(quaternion.w) > half) + (std::fabs(quaternion.x) > half) +
                      (std::fabs(quaternion.y) > half) + (std::fabs(quaternion.z) > half);
    if (large < 2) return;
    for (int i = 0; i < 9; ++i) TRACE(1, "Ori4Byte DCM[%d] = %f", i, double(orientation[i / 3][i % 3]));
}

CollisionObject* FindObject(const GameEvent& event) {
    if (event.type > LocationEvent::Part || event.payloadLength < ObjectLocation::length) return nullptr;
    return collisionObjects.Find(ObjectKind(event.type), ObjectLocation::Read(event).index);
}

CollisionObjectState ReadState(const GameEvent& event) {
    const ObjectLocation sent = ObjectLocation::Read(event);
    CollisionObjectState state{
        event.time, Vec3d(sent.position), Vec3d(sent.velocity), {}, Vec3d(sent.angularMomentum)};
    state.orientation.SetEuler(Vec3d(QuaternionToEuler(sent.orientation)));
    return state;
}

}  // namespace

void PostCollisionObjectState(CollisionObject& entry) {
    const Delivery delivery = std::exchange(entry.delivery, Delivery::local);
    const pTavik::pmRigidBody& body = entry.loose->body;
    const Matrix33 orientation = ToFloat(body.orientation);
    const Quaternion quaternion = Matrix33ToQuaternion(orientation);
    const EventHandle event = eventQueues->stepB.AddEvent();
    FillEvent(*event, delivery, EventCategory::location, float(entry.loose->stateTime), int(entry.kind),
              ObjectLocation{entry.index, Vec3(body.position), quaternion, Vec3(body.velocity),
                             Vec3(body.angularMomentum)});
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
    const ObjectLocation sent = ObjectLocation::Read(event);
    objectPoses.PublishRecorded(*entry->loose, sent.position, QuaternionToEuler(sent.orientation));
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
