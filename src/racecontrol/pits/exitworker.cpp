/*
 * Runs the signals given to a vehicle that leaves its garage. `Hold` starts them; `Update` then
 * moves the state on from holding to releasing, released and hidden, as traffic and the vehicle's
 * pit state allow. `Advance` turns that state into a time on the active figure, whose tracks hold
 * first and wave after. `Place` chooses which of the two figures is active. State, time and the
 * active figure are shared between threads and are used under the lock.
 */
#include "racecontrol/pits/exitworker.h"

#include <algorithm>
#include <cmath>

#include "ai/path/aidatabase.h"
#include "collision/trackheight.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "racecontrol/field.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "scene/scene.h"
#include "vehicle/vehicle.h"

namespace {

constexpr float scatter = 0.05f;  // m and rad: the mechanic never stands just as before

// The nearest waypoint may belong to another branch, such as the track beside the pits. Only then
// is the pit lane's own branch searched.
const Waypoint* FindPitLaneWaypoint(const Vec3& position) {
    const Waypoint* const nearest = aiDatabase->FindNearestWaypoint(position, nullptr);
    if (!nearest || nearest->branchId == Waypoint::firstPitLane) return nearest;
    return aiDatabase->ScanNearestWaypoint(position, Waypoint::firstPitLane);
}

// The waypoint must have a next one, so callers test `IsChainEnd` first.
Vec3 GetDirection(const Waypoint& waypoint) {
    return (waypoint.next->position - waypoint.position).Normalized();
}

// The figure stands upright, or leans a little with the ground.
void StandOnGround(Figure& figure, const Vec3& position, const Vec3& facing) {
    constexpr float probe = 8, sink = 0.0125f;  // m
    constexpr float steepness = 38;             // he leans at most 1 m sideways for this many m upwards
    figure.position = position;
    Vec3 up{0, 1, 0};
    // Where no ground is found, the height passed in and an upright stance remain.
    if (const GroundHit ground = QueryTrackGroundHeight(Vec3d(position), probe)) {
        figure.position.y = float(ground.height) - sink;
        up = Vec3(ground.normal);
        // A normal of (0.6, 0.8, 0) gets y = 38 * 0.6 = 22.8, which leaves a lean of about 1.5
        // degrees.
        up.y = std::max(up.y, steepness * std::hypot(up.x, up.z));
        up = up.Normalized();
    }
    // Taking away the part of `facing` along `up` makes the two perpendicular.
    if (OrientationFromVectors(facing - up * Dot(facing, up), up, figure.angles))
        figure.angles.y += scatter * NextRandomSigned();
    figure.ApplyPose();
}

bool IsTrafficComing(VehicleSlot& slot) {
    constexpr float horizon = 5.5f;  // s
    const Waypoint* const waypoint = slot.vehicle->GetNearestWaypoint();
    if (!waypoint || waypoint->IsChainEnd()) return false;
    const Vec3 forward = GetDirection(*waypoint);
    for (const VehicleSlot& other : field::Slots()) {
        if (&other == &slot || !other.pitState->inPitLane) continue;
        // Positive when the other vehicle is behind this one, measured along the lane.
        const float distance = Dot(slot.vehicle->position - other.vehicle->position, forward);
        // At 10 m/s a vehicle counts from 55 m away. One that stands still or rolls backwards
        // never does.
        if (distance > 0 && distance < horizon * Dot(other.vehicle->velocity, forward)) return true;
    }
    return false;
}

}  // namespace

void ExitWorker::Signaller::Load(Scene& scene, std::string_view name, std::string_view hold,
                                 std::string_view wave) {
    if (!figure.Load(scene, name, "PITEXITWORKER.GMT", playerFile->pitcrewDetail >= 1)) return;
    // Without a wave animation the three marks stay equal, and `Advance` then rests at the end of
    // the hold. The pointer is not used after the next `AddTrack`, which may move the tracks.
    if (const AnimationTrack* track = figure.AddTrack(hold)) holdEnd = wavePoint = waveEnd = track->to;
    if (AnimationTrack* track = figure.AddTrack(wave)) {
        track->StartAt(holdEnd);
        // With a hold of 4 s and a wave of 3 s, the wave plays from 4 to 7 s and repeats from 6 s.
        wavePoint = holdEnd + 2 * track->to / 3;
        waveEnd = track->end;
    }
    scene.PrepareInstance(*figure.instance, true);
    scene.AddShadowInstance(*figure.instance);
    figure.SetShown(false);
}

ExitWorker::ExitWorker(Scene* scene, int slotIndex) {
    if (!scene) return;
    left.Load(*scene, FormatText("PitDirLeft%03d", slotIndex), "HOLDLEFT.ANM", "PITEXITLEFT.ANM");
    right.Load(*scene, FormatText("PitDirRight%03d", slotIndex), "HOLDRIGHT.ANM", "PITEXITRIGHT.ANM");
}

ExitWorker::~ExitWorker() {
    UnloadInstance(left.figure.instance);
    UnloadInstance(right.figure.instance);
}

void ExitWorker::Place(VehicleSlot& slot) {
    const VehicleSlot::Place garage = slot.GetGarageLocation();
    const Waypoint* const waypoint = FindPitLaneWaypoint(garage.position);
    if (!waypoint) return;
    const std::lock_guard held(lock);
    // Cleared before the tests below, so that a return there leaves no signaller and `Advance`
    // hides both figures.
    active = nullptr;
    if (waypoint->IsChainEnd()) return;

    // A driver whose garage opens along the lane sees the traffic himself, and gets no signals.
    constexpr float alongLane = 0.8f;
    Matrix33 axes;
    axes.SetEuler(garage.angles);
    const Vec3 facing = -axes.Column(2), lane = GetDirection(*waypoint);
    // 0.8 is the cosine of about 37 degrees, and the absolute value covers both directions of the
    // lane.
    if (std::abs(Dot(lane, facing)) > alongLane) return;
    // The sign of the cross product seen from above: facing (0, 0, 1) with a lane along (1, 0, 0)
    // gives 1, so the right one.
    active = facing.z * lane.x - facing.x * lane.z > 0 ? &right : &left;

    constexpr float shareOfWay = 0.4f, nearestToLane = 4.5f;  // share of the way to the garage, m
    const Vec3 offset = garage.position - waypoint->position;
    // A garage 20 m from the lane's line puts him 8 m from it; at 10 m the 4 m are raised to 4.5.
    const float across = shareOfWay * Dot(offset, waypoint->perpendicular);
    const float side = across < 0 ? -1 : 1;
    Vec3 position = waypoint->position + lane * Dot(offset, lane) +
                    waypoint->perpendicular * (side * std::max(std::abs(across), nearestToLane));
    position.x += scatter * NextRandomSigned();
    position.z += scatter * NextRandomSigned();
    StandOnGround(active->figure, position, lane * side);
}

ExitWorker::State ExitWorker::GetState() const {
    const std::lock_guard held(lock);
    return state;
}

void ExitWorker::Begin(State newState) {
    const std::lock_guard held(lock);
    state = newState;
    // The later states keep the time, so that the wave runs on from one to the next.
    if (state == State::hidden || state == State::holding) time = 0;
}

void ExitWorker::Update(VehicleSlot& slot) {
    // `GetState` and `Begin` each take the lock, which is not recursive, so it must not be held
    // here. The tests use this one copy, and so a call moves on by one state at most.
    const State current = GetState();
    if (current == State::released && slot.pitState->state != PitStatus::leaving) Hide();
    if (current == State::releasing) Begin(State::released);
    if (current == State::holding && slot.vehicle->engineSpeed > 0 && !IsTrafficComing(slot))
        Begin(State::releasing);
}

void ExitWorker::Advance(float frameTime, bool inPicture) {
    const std::lock_guard held(lock);
    const bool seen = state != State::hidden && inPicture;
    for (Signaller* one : {&left, &right}) one->figure.SetShown(one == active && seen);
    if (!active || !seen) return;
    if (state == State::holding) {
        time += frameTime;
        // The hold starts over with the time left: with an end at 4 s, 4.1 becomes 0.1. The limit
        // keeps a very long frame within the hold.
        if (time > active->holdEnd) time = std::min(time - active->holdEnd, active->holdEnd);
    } else {
        // A hold that is cut short jumps to the start of the wave.
        time = std::max(time, active->holdEnd) + frameTime;
        // While releasing, the wave repeats from `wavePoint`; once released, it stops at its last
        // pose.
        if (time > active->waveEnd) time = state == State::released ? active->waveEnd : active->wavePoint;
    }
    active->figure.Evaluate(time);
}
