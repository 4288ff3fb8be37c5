// Vehicle states that are moved beyond their sample and kept on the track. The longer the way, the less the
// sample's own acceleration and spin count, and the more the bends of the track's path.
#include <numbers>

#include "ai/path/waypoint.h"
#include "camera/replay/interpolation.h"
#include "collision/trackheight.h"
#include "foundation/units.h"
#include "game/dynman.h"
#include "game/events/locationstate.h"
#include "game/settings/mpfile.h"
#include "vehicle/vehicle.h"

namespace {

constexpr double groundRange = 4;  // m
constexpr float farthest = 1e6f;   // m: nothing beyond is looked up on the track

const Vehicle* FindVehicle(const GameEvent& record) {
    const Vehicle* vehicle =
        record.slot < VehicleSlot::count ? dynMan->slots[record.slot].vehicle.get() : nullptr;
    return vehicle && vehicle->IsLoaded() ? vehicle : nullptr;
}

bool IsNearTrack(const Vec3& position) { return position.Length() < farthest; }

// Grows like `step` at first, then ever more slowly, and stays at half of `until` once `step` has reached it.
float Ease(float step, float until) {
    return std::fabs(step) < until ? (2 - std::fabs(step) / until) * step / 2
                                   : std::copysign(until / 2, step);
}

// --- the path -------------------------------------------------------------------------------------

struct PathMotion {
    Vec3 velocity, normal{0, 1, 0};
};

PathMotion SamplePathAt(const Waypoint* at, const Vec3& position) {
    // Limits the search, which could otherwise go round the ring of the main path for ever.
    constexpr int longestWalk = 512;
    const auto point = [](const Waypoint* waypoint) { return waypoint->lines.front().point; };
    const auto along = [&] { return Dot(at->lines.front().direction, position - point(at)); };
    if (!at || at->lines.empty()) return {};
    for (int walked = 0; along() < 0; ++walked)
        if (!(at = at->prev) || walked == longestWalk) return {};
    for (int walked = 0; along() > at->segmentLength; ++walked)
        if (!(at = at->next) || walked == longestWalk) return {};
    const Waypoint* const next = at->next;
    if (!at->prev || !next || !next->next) return {};

    const float share = at->segmentLength > 0 ? std::clamp(along() / at->segmentLength, 0.f, 1.f) : 0;
    return {Vec3Lerp((point(next) - point(at->prev)).Normalized() * at->speed,
                     (point(next->next) - point(at)).Normalized() * next->speed, share),
            Vec3Lerp(at->normal, next->normal, share)};
}

// The axes of a vehicle that follows the path.
Matrix33 BuildPathFrame(const PathMotion& path) {
    const auto unitOr = [](const Vec3& v, const Vec3& otherwise) {
        return v == Vec3() ? otherwise : v.Normalized();
    };
    const Vec3 left = unitOr(Cross(path.normal, -path.velocity), {1, 0, 0});
    const Vec3 up = unitOr(Cross(-path.velocity, left), {0, 1, 0});
    Matrix33 frame;
    frame.SetColumn(0, left), frame.SetColumn(1, up), frame.SetColumn(2, Cross(left, up));
    return frame;
}

Vec3 GetRotationBetween(const Matrix33& from, const Matrix33& to) {  // about the world's axes
    Matrix33 turn;
    turn.SetProductTransposed(to, from);
    return QuaternionToRotationVector(Matrix33ToQuaternion(turn));
}

// --- moving on ------------------------------------------------------------------------------------

float GetVerticalAcceleration(const Vehicle* vehicle) {
    const float along = vehicle ? vehicle->localVelocity.z : 0;
    return along < 0 ? -gravityF - vehicle->downforce * vehicle->inverseMass * along * along : -gravityF;
}

void TurnWithPath(LocationState& state, float step, const PathMotion& here, const PathMotion& there) {
    constexpr float pitchAndRollTime = 0.1f, yawTime = 0.75f;  // s for which the car's own spin goes on
    constexpr float offPath = std::numbers::pi_v<float> / 4;
    Matrix33 orientation;
    orientation.SetEuler(state.angles);
    const Matrix33 pathHere = BuildPathFrame(here);
    const float misalignment = GetRotationBetween(pathHere, orientation).Length();
    const float weight = std::max(0.f, (1 - misalignment / offPath) * mpFile->pathPrediction);
    const Vec3 pathSpin =
        orientation.TransposeTimes(GetRotationBetween(pathHere, BuildPathFrame(there))) / step;

    const float tilting = Ease(step, pitchAndRollTime), yawing = Ease(step, yawTime);
    const Vec3& spin = state.angularVelocity;
    const Vec3 rotation =
        Vec3(spin.x * tilting, spin.y * yawing, spin.z * tilting) + pathSpin * ((step - yawing) * weight);
    if (const float angle = rotation.Length(); angle > 0)
        orientation.RotateAxisAngle(angle, rotation / angle);
    state.angles = orientation.GetEuler();
    state.angularVelocity = rotation / step;
}

void MoveOn(LocationState& state, const Vehicle* vehicle, float step, float gravityFactor) {
    constexpr float accelerationTime = 0.4f;  // s for which the car's own acceleration goes on
    const float accelerating = Ease(step, accelerationTime);
    const Vec3 falling(0, GetVerticalAcceleration(vehicle) * gravityFactor, 0);
    const Vec3 predicted =
        state.position + (state.velocity + (state.acceleration + falling) * (accelerating / 2)) * step;

    const Waypoint* const nearest = vehicle ? vehicle->GetNearestWaypointAt(predicted) : nullptr;
    const PathMotion here = SamplePathAt(nearest, state.position), there = SamplePathAt(nearest, predicted);
    const float deviation = std::sqrt((state.velocity - here.velocity).LengthSquared() /
                                      (state.velocity.LengthSquared() + 0.01f));
    const float following = (step - accelerating) * std::max(0.f, mpFile->pathPrediction - deviation);
    const Vec3 gained = (there.velocity - here.velocity) * (following / step);
    state.position = predicted + gained * (step / 2);
    state.velocity += state.acceleration * accelerating + gained;
    TurnWithPath(state, step, here, there);
}

// --- keeping it on the track ----------------------------------------------------------------------

void KeepWithinWalls(Vec3& position, const Waypoint& at) {
    constexpr float openGround = 27;  // m to a wall; from here on the waypoint has no wall
    const Vec3 right = Vec3(at.perpendicular.x, 0, at.perpendicular.z).Normalized();
    const float offset = Dot(position - at.position, right);
    if (offset > at.wallRight && at.wallRight < openGround) position -= right * (offset - at.wallRight);
    if (offset < -at.wallLeft && at.wallLeft < openGround) position -= right * (offset + at.wallLeft);
}

// The height of the ground below a vehicle, averaged along its way, as a car's length evens out bumps.
std::optional<float> FindSmoothGround(const Vec3& position, const Vec3& velocity) {
    constexpr float fullSpeed = 10, deepest = 0.15f;  // m/s, m
    const GroundHit below = QueryTrackGroundHeight(Vec3d(position), groundRange);
    if (!below) return {};
    const Vec3 level(velocity.x, 0, velocity.z), way = level / std::max(level.Length(), fullSpeed);
    double sum = 0;
    for (const float share : {-1.f, -1.f / 3, 1.f / 3, 1.f}) {
        const GroundHit hit = QueryTrackGroundHeight(Vec3d(position + way * share), groundRange);
        if (!hit) return float(below.height);
        sum += hit.height;
    }
    return float(std::max(sum / 4, below.height - deepest) * 0.75 + below.height * 0.25);
}

// For a position without ground below it: the height at which the road's plane would pass there.
std::optional<float> FindGroundBeside(const Vec3& position, const Waypoint& at) {
    std::optional<float> height;
    for (const Vec3& point : {at.position, (at.position + position) / 2}) {
        const GroundHit hit = QueryTrackGroundHeight(Vec3d(point), groundRange);
        if (!hit) break;
        const Vec3 normal(hit.normal), onGround(point.x, float(hit.height), point.z);
        height = position.y - Dot(normal, position - onGround) * normal.y;
    }
    return height;
}

}  // namespace

GameEvent ExtrapolateVehicleState(float limit, float time, const GameEvent& source, float gravityFactor) {
    if (limit == 0) limit = mpFile->extrapolationTime + 1;
    const float wanted = time - source.time, step = std::clamp(wanted, -limit, limit);
    GameEvent result;
    source.CopyTo(result);
    result.time = time;
    LocationState state = LocationState::Read(source);
    if (step == 0 || !IsNearTrack(state.position) || !state.angles.IsFinite()) return result;
    MoveOn(state, FindVehicle(source), step, gravityFactor);
    if (step != wanted) state.velocity = state.angularVelocity = {};
    state.Write(result);
    return result;
}

void ClampToTrackWidth(GameEvent& record, float extraHeight) {
    constexpr float recent = 0.5f;  // s
    LocationState state = LocationState::Read(record);
    Vec3& position = state.position;
    if (!IsNearTrack(position)) return;
    const Vec3 before = position;
    const Vehicle* const vehicle = FindVehicle(record);
    const auto findWaypoint = [&] {
        return vehicle && vehicle->controlMode == remoteVehicle ? vehicle->GetNearestWaypointAt(before)
                                                                : nullptr;
    };

    if (vehicle && std::fabs(vehicle->widthClampTime - record.time) <= recent && !vehicle->slot->locationFlag)
        if (const Waypoint* at = findWaypoint()) KeepWithinWalls(position, *at);
    std::optional<float> ground = FindSmoothGround(position, state.velocity);
    if (const Waypoint* at = ground ? nullptr : findWaypoint()) ground = FindGroundBeside(position, *at);
    if (ground) position.y = std::max(position.y, *ground + extraHeight);
    if (position != before) state.Write(record);
}
