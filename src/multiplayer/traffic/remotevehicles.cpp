#include "multiplayer/traffic/remotevehicles.h"

#include "camera/replay/replayman.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/events/locationstate.h"
#include "game/game.h"
#include "game/settings/mpfile.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/traffic/latency.h"
#include "vehicle/vehicle.h"

namespace {

constexpr float step = RemoteFollowState::stepLength;

float GetDamping(float stiffness) { return 2 * mpFile->dampingMultiplier * std::sqrt(stiffness); }

}  // namespace

RemoteMotion RemoteMotion::Read(const GameEvent& location) {
    const LocationState state = LocationState::Read(location);
    RemoteMotion motion{state.position, state.velocity, {}, state.angularVelocity};
    motion.orientation.SetEuler(state.angles);
    return motion;
}

// --- the spring -----------------------------------------------------------------------------------

void RemoteFollowState::Reset() {
    *this = {};
    SetSpring(30);
    SetOrientationSpring(60);
}

void RemoteFollowState::SetSpring(float k) {
    // Always stiff upwards, or the vehicle would sink into every rise of the road.
    stiffness = {k, std::max(k, mpFile->positionSpring.maximum / 8), k};
    for (int axis = 0; axis < 3; ++axis) damping[axis] = GetDamping(stiffness[axis]);
}

void RemoteFollowState::SetOrientationSpring(float k) {
    orientationStiffness = k;
    orientationDamping = GetDamping(k);
}

void RemoteFollowState::Follow(const RemoteMotion& before, const RemoteMotion& target, float followFactor) {
    const PFFloat &linear = mpFile->positionSpring, &angular = mpFile->orientationSpring;
    Carry(before, target);
    SetSpring(std::min(followFactor * linear, linear.maximum));
    SetOrientationSpring(std::min(followFactor * angular, angular.maximum));
    Pull(target);
    if (linear == 0) position = target.position, velocity = target.velocity;
    if (angular == 0) orientation = target.orientation, angularVelocity = target.angularVelocity;
}

void RemoteFollowState::Turn(const Vec3& rotation) {
    if (const float angle = rotation.Length(); angle > 0)
        orientation.RotateAxisAngleSmall(angle, rotation / angle);
}

// The vehicle accelerates as its target does, so that the spring has only the errors to take up.
void RemoteFollowState::Carry(const RemoteMotion& before, const RemoteMotion& target) {
    const Vec3 gained = target.velocity - before.velocity;
    position += (velocity + gained / 2) * step;
    velocity += gained;
    const Vec3 spunUp = target.angularVelocity - before.angularVelocity;
    Turn((angularVelocity + spunUp / 2) * step);
    angularVelocity += spunUp;
}

void RemoteFollowState::Pull(const RemoteMotion& target) {
    for (int axis = 0; axis < 3; ++axis) {
        const float gained = (stiffness[axis] * (target.position[axis] - position[axis]) +
                              damping[axis] * (target.velocity[axis] - velocity[axis])) *
                             step;
        velocity[axis] += gained;
        position[axis] += gained * step / 2;
    }
    Matrix33 error;  // about the vehicle's own axes, as it turns
    error.SetTransposeProduct(orientation, target.orientation);
    const Vec3 spunUp = (QuaternionToRotationVector(Matrix33ToQuaternion(error)) * orientationStiffness +
                         (target.angularVelocity - angularVelocity) * orientationDamping) *
                        step;
    angularVelocity += spunUp;
    Turn(spunUp * (step / 2));
    orientation.SetEuler(orientation.GetEuler());  // or it would stop being a rotation in a long race
}

// --- the vehicles ---------------------------------------------------------------------------------

void RemoteVehicles::Reset() {
    for (int slot = 0; slot < VehicleSlot::count; ++slot) ResetSlot(slot);
}

void RemoteVehicles::ResetBuffers() {
    for (InterpolationState& buffer : buffers) buffer.Reset();
    ForgetSteps();
}

void RemoteVehicles::ForgetSteps() {
    for (RemoteFollowState& follower : followers) follower.lastStepTime.reset();
}

void RemoteVehicles::ResetSlot(int slot) {
    buffers[size_t(slot)].Reset();
    followers[size_t(slot)].Reset();
}

void RemoteVehicles::StoreRemoteLocation(int slot, const GameEvent& event) {
    InterpolationState& buffer = buffers[size_t(slot)];
    NetStats& stats = *netComm->stats;
    const float previousTime = buffer.later.time;
    if (StoreReceivedState(event, buffer))
        stats.UpdateSlotPriority(slot, previousTime);
    else if (event.sender >= 0 && event.sender < maxNodes)
        ++stats.nodes[size_t(event.sender)].rejectedLocations;
    NetStats::SlotStats& counts = stats.slots[size_t(slot)];
    ++(IsVehicleStateType(event.type) ? counts.fullLocations : counts.otherLocations);
}

void RemoteVehicles::UpdateVisibility(int slot, float time) const {
    const InterpolationState& buffer = buffers[size_t(slot)];
    const float age =
        buffer.lastReceivedSession == game->GetSession() ? std::fabs(time - buffer.later.time) : FLT_MAX;
    Vehicle& vehicle = *dynMan->slots[size_t(slot)].vehicle;
    vehicle.remoteCollides = age <= mpFile->received.collisionFadeThreshold;
    vehicle.remoteShown = age <= mpFile->extrapolationTime && vehicle.slot->SharesTrack();
    // While a replay is viewed, it decides by itself which vehicles are shown.
    if (VehicleSlot* seen = vehicle.slot; seen->shown != vehicle.remoteShown && !replayMan->viewActive)
        game->RunOnMainThread([seen] {
            if (seen->IsInUse() && !replayMan->viewActive) seen->SetShown(seen->vehicle->remoteShown);
        });
}

bool RemoteVehicles::UpdateRemoteVehicle(int slot, float time, GameEvent& state) {
    constexpr float farthestFollowed = 10, withGravity = 1, defaultLimit = 0;  // the first in m
    UpdateVisibility(slot, time);
    const InterpolationState& buffer = buffers[size_t(slot)];
    if (!buffer.HasLater()) return false;

    RemoteFollowState& follower = followers[size_t(slot)];
    const std::optional<float> last = std::exchange(follower.lastStepTime, time);
    if (last && std::fabs(time - *last - step) > 0.001f)
        TRACE(1,
              "Slot %d misused vehicle spring %f %f (shouldn't get this log more than once in a row for any "
              "slot)",
              slot, time, *last);

    state = ExtrapolateVehicleState(defaultLimit, time, buffer.later, withGravity);
    const RemoteMotion target = RemoteMotion::Read(state);
    // At its first step, and after the clock has jumped, the follower has no place from which it could go on.
    if (last && (target.position - follower.position).Length() <= farthestFollowed &&
        follower.orientation.Row(0).IsFinite()) {
        const GameEvent before =
            ExtrapolateVehicleState(defaultLimit, time - step, buffer.later, withGravity);
        follower.Follow(RemoteMotion::Read(before), target, netComm->stats->slots[size_t(slot)].followFactor);
        LocationState followed = LocationState::Read(state);
        followed.position = follower.position;
        followed.angles = follower.orientation.GetEuler();
        followed.Write(state);
    } else {
        static_cast<RemoteMotion&>(follower) = target;
    }
    ClampToTrackWidth(state, dynMan->slots[size_t(slot)].vehicle->rideHeight);
    return true;
}

// --- for the rest of the game ---------------------------------------------------------------------

void NetComm::StoreRemoteLocation(int32_t slot, const GameEvent& event) {
    remotes->StoreRemoteLocation(slot, event);
}

bool NetComm::UpdateRemoteVehicle(int32_t slot, float time, GameEvent& state) {
    return remotes->UpdateRemoteVehicle(slot, time, state);
}
