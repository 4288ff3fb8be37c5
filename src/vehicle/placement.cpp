// Where a vehicle is on the track, putting it somewhere else, and stopping it or giving it a speed.
#include "ai/path/aidatabase.h"
#include "collision/trackheight.h"
#include "game/game.h"
#include "game/vehicleslot.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehiclecollision.h"

namespace {

// m that the point is above the ground; none when that is further than the range, either way.
std::optional<float> MeasureHeight(const Vec3& point, float range) {
    const GroundHit hit = QueryTrackGroundHeight(Vec3d(point), range);
    if (!hit || point.y - hit.height > range) return {};
    return float(point.y - hit.height);
}

// Until the first wheel touches; the others reach down as far as they can.
void DropToGround(Vehicle& car) {
    constexpr float range = 1.2f, squash = 0.01f;  // m
    std::array<std::optional<float>, 4> heights;
    float lowest = FLT_MAX;
    for (size_t i = 0; i < heights.size(); ++i) {
        const VehicleWheelState& wheel = car.wheels[i];
        const Vec3 bottom(wheel.wheelPosition.x, wheel.lowestPoint, wheel.wheelPosition.z);
        heights[i] = MeasureHeight(car.orientation * bottom + car.position, range);
        lowest = std::min(lowest, heights[i].value_or(FLT_MAX));
    }
    if (lowest == FLT_MAX) return;
    car.position.y -= lowest;
    for (size_t i = 0; i < heights.size(); ++i) {
        VehicleWheelState& wheel = car.wheels[i];
        if (!heights[i]) continue;
        const float onGround = wheel.lowestPoint + wheel.tyreRadius - squash - (*heights[i] - lowest);
        wheel.wheelPosition.y = std::max(wheel.restHeight, onGround);
    }
}

}  // namespace

Vec3 Vehicle::GetReferenceOffset() const { return nose; }

Vec3 Vehicle::GetPositionForReference(const Vec3& atAngles, const Vec3& reference) const {
    Matrix33 turned;
    turned.SetEuler(atAngles);
    return reference - turned * nose;
}

void Vehicle::SetReferencePose(const Vec3& newAngles, const Vec3& reference, bool drop) {
    orientation.SetEuler(angles = newAngles);
    position = reference - orientation * nose;
    if (drop) DropToGround(*this);
    for (VehicleWheelState& wheel : wheels) wheel.compression = wheel.share = 0;
    settling = true;
    lastPlacedPosition = nearestWaypointPosition = position;
    nearestWaypoint = aiDatabase->FindNearestWaypoint(position, nullptr);
    SyncCollisionBody();
    if (controlMode == localPhysics) model->Place(Vec3d(position), Vec3d(angles));
}

Vehicle::Pose Vehicle::GetWheelbaseCentre() const {
    const GraphicsLayout& body = graphicsLayout;
    const Vec3 centre =
        Vec3(body.bodyLeft + body.bodyRight, body.bodyBottom + body.bodyTop, body.bodyFront + body.bodyRear) /
        2;
    return {orientation * (centre + bodyOrigin) + position, angles};
}

// --- along the path -------------------------------------------------------------------------------

namespace {

bool IsPathBeingEdited() { return aiDatabase->pathState == PathState::changed; }

std::optional<float> FindPathDistance(const Vehicle& car, const Waypoint* at) {
    if (!at || !at->prev || !at->next) return {};
    return at->lapDistance +
           Dot((at->next->position - at->prev->position).Normalized(), car.position - at->position);
}

// 1 when the waypoint lies past the finish line and scoring has not seen the vehicle cross it, -1 the other
// way round.
float CountLapsAhead(const Vehicle& car, const Waypoint& at) {
    constexpr int32_t first = 0, last = 2;
    const int32_t sector = car.slot->scoring->sector;
    return sector == first && at.sectorId == last ? -1 : sector == last && at.sectorId == first ? 1 : 0;
}

}  // namespace

const Waypoint* Vehicle::GetNearestWaypointAt(const Vec3& point) const {
    constexpr float near = 0.25f;  // m
    const Waypoint* const last = IsPathBeingEdited() ? nullptr : nearestWaypoint;
    if (last && (point - nearestWaypointPosition).LengthSquared() <= near * near) return last;
    const Waypoint* const found = aiDatabase->FindNearestWaypoint(point, last);
    // What the frames ask, and when, must not change a step's answers; nor a look at where it will be.
    if (game->IsStepThread() && point == position) nearestWaypoint = found, nearestWaypointPosition = point;
    return found;
}

float Vehicle::GetTrackDistance() const {
    const float distance = FindPathDistance(*this, GetNearestWaypoint()).value_or(0),
                lap = aiDatabase->lap_length;
    return lap > 0 ? distance - std::floor(distance / lap) * lap : distance;
}

float Vehicle::GetLapDistance() const {
    const Waypoint* const at = GetNearestWaypoint();
    const auto distance = FindPathDistance(*this, at);
    return distance ? *distance + CountLapsAhead(*this, *at) * aiDatabase->lap_length : 0;
}

float Vehicle::GetLapTimeAtPosition() const {
    const Waypoint* const at = GetNearestWaypoint();
    if (!at || !at->prev || !at->next) return 0;
    const auto time = [&](const Waypoint* waypoint) {
        return waypoint->lapTime + CountLapsAhead(*this, *waypoint) * aiDatabase->lapTimeEstimate;
    };
    const Vec3 &from = at->prev->position, span = at->next->position - from;
    const float length = span.Length();
    if (length == 0) return time(at);
    const float here = Dot(span, position - from) / length, middle = Dot(span, at->position - from) / length;
    if (here <= 0) return time(at->prev);
    if (here < middle) return std::lerp(time(at->prev), time(at), here / middle);
    if (here < length) return std::lerp(time(at), time(at->next), (here - middle) / (length - middle));
    return time(at->next);
}

float Vehicle::GetHeadingCosine() const {
    const float speed = GetSpeed();
    return speed > 0 ? -Dot(velocity, orientation.Column(2)) / speed : 0;
}

bool Vehicle::IsInGarage() const {
    constexpr float reach = 2;  // m
    return (GetReferencePosition() - slot->GetGarageLocation().position).LengthSquared() < reach * reach;
}

bool Vehicle::IsOnPitLane() const {
    const Waypoint* const at = IsPathBeingEdited() ? nullptr : GetNearestWaypoint();
    return at && at->branchId == Waypoint::firstPitLane;
}

bool Vehicle::IsOffPath() const {
    constexpr float verge = 2;  // m
    const Waypoint* const at = GetNearestWaypoint();
    if (!at) return false;
    const float right = Dot(at->perpendicular, position - at->position);
    return std::fabs(right) - (right < 0 ? at->roadLeft : at->roadRight) > verge;
}

std::optional<float> Vehicle::QueryRideHeight(const Vec3& point) {
    constexpr float range = 2, travel = 0.075f;  // m
    const auto height = MeasureHeight(point, range);
    if (!height) return {};
    return rideHeight = std::clamp(*height, centreHeight - travel, centreHeight + travel);
}

double Vehicle::GetContactStep(const Vec3& point, const Vec3& normal, float depth) const {
    const pTavik::pmRigidBody& body = collision->rigidBody;
    const Vec3d moving = body.velocity + Cross(body.angularVelocity, Vec3d(point) - body.position);
    const double speed = std::fabs(Dot(Vec3d(normal), moving));
    return speed == 0 ? lastStepTime : lastStepTime - std::clamp(depth / speed, 0.0, double(tickLength));
}

// --- motion ---------------------------------------------------------------------------------------

void Vehicle::StopMotion() {
    velocity = localVelocity = angularVelocity = {};
    for (VehicleWheelState& wheel : wheels) wheel.spinSpeed = 0;
    drivenWheelSpeed = 0;
    if (controlMode != localPhysics) return ShiftToGear(0);
    constexpr int directChoice = 1;
    model->StopMotion();
    model->RequestGear(0, directChoice);
}

void Vehicle::SetForwardSpeed(float speed) { SetVelocity(orientation.Column(2) * -speed); }

void Vehicle::SetVelocity(const Vec3& newVelocity) {
    velocity = newVelocity;
    localVelocity = orientation.TransposeTimes(velocity);
    angularVelocity = {};
    for (VehicleWheelState& wheel : wheels) wheel.spinSpeed = localVelocity.z / wheel.rollingRadius;
    UpdateDrivenWheelSpeed();

    // The lowest gear that leaves some room to the rev limit: more of it at low speed.
    const float highest = revLimit * std::min(0.01f * std::fabs(localVelocity.z) + 0.45f, 0.85f);
    gear = forwardGears;
    for (int32_t lower = forwardGears; lower >= 1; --lower)
        if (GetGearEngineSpeed(lower) < highest) gear = lower;
    engineSpeed = std::min(GetGearEngineSpeed(gear), limiter.upper);
    if (engineSpeed < idleSpeed) gear = 0, engineSpeed = idleSpeed;
    pendingGear = -2;
    shiftTimer = 0;
    if (controlMode == localPhysics) model->SetVelocity(Vec3d(velocity));
}
