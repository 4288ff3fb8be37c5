/*
 * Steps a camera that turns towards a target, optionally sliding along a path and changing its
 * lens. Update moves it first, so that the aim is worked out from the new place; triggers or the
 * automatic zoom come next, the turn last. Camera and path positions are stored negated, so adding
 * one to the target's position gives the vector between them. After Reset the next Update starts
 * the path anew and turns at once instead of easing.
 */
#include "camera/definitions/trackingcam.h"

#include <algorithm>
#include <numbers>
#include <utility>

#include "camera/definitions/cameraentry.h"

namespace oxaCam {

void oxaTrackingCam::Reset() {
    oxaStaticCam::Reset();
    running.velocity = {};
    running.snapPending = true;
    travel = {};
}

void oxaTrackingCam::MoveAlongPath(const CameraTarget& target) {
    const bool chases = flags1 & chaseFlag;
    const bool starts = !std::exchange(travel.started, true);
    const Vec3 before = position;
    if (chases && starts) {
        // The camera starts from the end of its path that is nearer to the target.
        const float toStart = (path.Evaluate(0) + target.position).LengthSquared();
        const float toEnd = (path.Evaluate(path.GetLength()) + target.position).LengthSquared();
        travel.direction = toEnd < toStart ? -1 : 1;
        travel.distance = toEnd < toStart ? path.GetLength() : 0;
    } else {
        const float speed = movementRate * (chases ? target.velocity.Length() : 1);
        // The clamp stops the camera at either end of its path. At 5 m/s, direction -1 and a step
        // of 0.02 s, a distance of 10 m becomes 9.9 m.
        travel.distance =
            std::clamp(travel.distance + speed * travel.direction * target.step, 0.0f, path.GetLength());
    }
    position = path.Evaluate(travel.distance);
    // The jump onto the path is no movement that anybody should hear.
    const bool heard = target.step > 0 && !listenerPosition && !starts;
    running.velocity = heard ? (before - position) / target.step : Vec3();
}

void oxaTrackingCam::AimAlong(const Vec3& direction, float step) {
    const bool vertical = direction.x == 0 && direction.z == 0;
    const Vec3 aim{std::asin(std::clamp(direction.y, -1.0f, 1.0f)),
                   vertical ? 0 : std::numbers::pi_v<float> - std::atan2(-direction.x, -direction.z), 0};
    // The exchange stands first so that a pending snap is used up in any case. Easing from an
    // orientation that is not finite could never recover, so that snaps too.
    const bool snap = std::exchange(running.snapPending, false) || !orientation.IsFinite();
    const float share = trackingRate > 0 && !snap ? EaseShare(trackingRate, step) : 1;
    const auto turn = [](const Vec3& angles) { return EulerToQuaternion(angles.x, angles.y, angles.z); };
    orientation = share < 1 ? QuaternionToEuler(Quaternion::Slerp(turn(orientation), turn(aim), share)) : aim;
}

void oxaTrackingCam::Update(const CameraTarget& target) {
    if (!path.IsEmpty()) MoveAlongPath(target);
    const Vec3 aimPoint = target.position + positionOffset + triggered.shift;
    const Vec3 toTarget = aimPoint + position;
    const float distance = std::max(toTarget.Length(), 0.001f);
    if (const CameraTrigger* trigger = FollowTriggers(aimPoint, target.step)) {
        // The shift is relative to positionOffset, which aimPoint already contains: for offsets of
        // 1 and 3 it goes to 2. It shows from the next Update on, since aimPoint is already worked
        // out.
        for (int axis = 0; axis < 3; ++axis)
            triggered.shift[axis] =
                MoveToward(triggered.shift[axis], trigger->targetOffset[axis] - positionOffset[axis],
                           trigger->rate * std::fabs(target.step));
    } else if (triggers.empty() && flags1 & zoomFlag) {
        ZoomToDistance(distance);
    }
    AimAlong(toTarget / distance, target.step);
    SetFarShadowCasters(true);
}

// --- camera files ---------------------------------------------------------------------------------

void oxaTrackingCam::ReadKey(CameraEntryReader& entry) {
    oxaStaticCam::ReadKey(entry);
    entry.Read("TrackingRate", trackingRate);
    entry.Read("PositionOffset", positionOffset);
    entry.Read("MovementRate", movementRate);
    if (entry.file.Text() == "MOVEMENTPATH") path.Parse(entry.file);
}

void oxaTrackingCam::Write(SmartFile& file, int indentation) const {
    const CameraEntryWriter entry(file, indentation, "TrackingCam=" + name);
    // Zoom and triggers change fov while the camera runs, so the file gets the base value instead
    // of a momentary one.
    const bool lensMoves = flags1 & zoomFlag || !triggers.empty();
    WritePlace(entry, lensMoves ? lens.baseFov : fov);
    entry.Line("TrackingRate=(%f)", trackingRate);
    entry.Vector("PositionOffset", positionOffset);
    WriteListener(entry);
    entry.Line("MovementRate=(%f)", movementRate);
    path.Write(file, indentation + 2);
}

}  // namespace oxaCam
