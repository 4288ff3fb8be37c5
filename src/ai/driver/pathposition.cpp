// Keeps an AI driver located on the path: the waypoints ahead, its place on its line, the room beside it.
#include <algorithm>

#include "ai/driver/driving.h"
#include "ai/path/aidatabase.h"
#include "game/game.h"
#include "racecontrol/pits/pitman.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "vehicle/vehicle.h"

namespace {

constexpr float lostDistance = 20;  // m from the waypoint ahead
constexpr int lastTargetSegment = DriverRoute::lookAheadCount - 3;

bool IsSpur(const Waypoint& waypoint) { return waypoint.branchId > aiDatabase->pitlanes; }

// Where the driver's line passes the waypoint, also in the middle of a change from one line to another. The
// driver's own offset from the line is not in it.
float LineAt(const AIDriver& driver, const Waypoint& waypoint) {
    return driver.GetBlendedLineOffset(waypoint, driver.lateral.lateralOffset) - driver.lateral.lateralOffset;
}

Vec3 LinePointAt(const AIDriver& driver, const Waypoint& waypoint) {
    return waypoint.position + waypoint.perpendicular * LineAt(driver, waypoint);
}

void ReadPose(PathPlace& place, const Vehicle& car) {
    place.position = car.GetReferencePosition();
    place.heading = -car.orientation.Column(2);
    place.tailPosition = car.GetWheelbaseCentre().position * 2 - place.position;
    const float speed = car.GetSpeed();
    place.speedChange = speed - std::exchange(place.currentSpeed, speed);
}

// --- the waypoints --------------------------------------------------------------------------------

enum class Tracking { lost, same, passed, found };

Tracking StartAt(DriverRoute& route, Waypoint* ahead) {
    if (!ahead || ahead->lines.empty()) return Tracking::lost;
    route.lookAhead[0] = ahead->prev ? ahead->prev : ahead;
    route.lookAhead[1] = ahead;
    return Tracking::found;
}

// The road's waypoint beside a car that was pushed past the pit entry; none for any other car. Such a car
// drives on along the road and comes in on the next lap, however near the pit lane is: a wall may lie
// between.
const Waypoint* FindRoadOfMissedPits(const AIDriver& driver) {
    constexpr float farthestAside = 8;  // m
    const DriverRoute& route = driver.route;
    if (!route.IsOffMainPath() || route.gridPathWaypoint || driver.slot->pitState->inPitLane ||
        std::abs(LateralPositionAt(*route.Ahead(), driver.place.position)) < farthestAside)
        return nullptr;
    const Waypoint* nearest = driver.GetVehicle().GetNearestWaypoint();
    return nearest && nearest->branchId == Waypoint::mainPath ? nearest : nullptr;
}

// The pit lane's waypoint beside a car that was knocked into the lane; none for any other car. Such a car has
// a wall between itself and the road, so it drives on along the lane.
const Waypoint* FindLaneBeyondWall(const AIDriver& driver) {
    const Waypoint& ahead = *driver.route.Ahead();
    const float lateral = LateralPositionAt(ahead, driver.place.position);
    if (driver.route.IsOffMainPath() || (lateral < ahead.wallRight && -lateral < ahead.wallLeft))
        return nullptr;
    const Waypoint* nearest = driver.GetVehicle().GetNearestWaypoint();
    return nearest && nearest->branchId == driver.route.pitLaneId ? nearest : nullptr;
}

// The waypoint nearest to the car. Beside the pit entry this may belong to the way into the pits, though the
// car stays on the road: then the road's own waypoint there is given.
Waypoint* FindWayOn(const AIDriver& driver) {
    Waypoint* const nearest = aiDatabase->FindNearestWaypoint(driver.place.position, nullptr);
    const VehiclePitState& pit = *driver.slot->pitState;
    Waypoint* const road =
        nearest && !pit.inPitLane && !pit.WantsStop() ? MainPathPartnerOf(*nearest) : nullptr;
    return road ? road : nearest;
}

Tracking TrackWaypoints(AIDriver& driver) {
    DriverRoute& route = driver.route;
    const Vec3& position = driver.place.position;
    Waypoint* const ahead = route.Ahead();
    if (!ahead || !route.Behind()) {
        Waypoint* nearest = FindWayOn(driver);
        if (nearest && !nearest->IsChainEnd() && Dot(position - nearest->position, DirectionAt(*nearest)) > 0)
            nearest = nearest->next;
        return StartAt(route, nearest);
    }
    // A person may leave the driver's route at any fork, so the path is taken on which the car really is.
    if (!driver.IsDriving())
        if (const Waypoint* nearest = driver.GetVehicle().GetNearestWaypoint();
            nearest && nearest->branchId != ahead->branchId)
            return StartAt(route, aiDatabase->GetWaypoint(nearest->index));

    if (const Waypoint* road = FindRoadOfMissedPits(driver)) {
        driver.SetRouteId(DriverRoute::mainPath);
        pitMan->SetHeadingIntoPits(*driver.slot, false);
        return StartAt(route, aiDatabase->GetWaypoint(road->index));
    }
    if (const Waypoint* lane = FindLaneBeyondWall(driver))
        return StartAt(route, aiDatabase->GetWaypoint(lane->index));

    const Vec3 point = LinePointAt(driver, *ahead);
    if ((position - point).LengthSquared() > lostDistance * lostDistance) {
        Waypoint* nearest = aiDatabase->ScanNearestWaypoint(position, ahead->branchId);
        if (nearest != ahead) return StartAt(route, nearest);
    }
    if (ahead->IsChainEnd() || Dot(position - point, LinePointAt(driver, *ahead->next) - point) <= 0)
        return Tracking::same;

    float& delay = driver.start.startDelayDistance;
    if (game->GetSessionPhase() == SessionPhase::green && delay > 0)
        delay = std::max(0.0f, delay - ahead->segmentLength);
    route.lookAhead[0] = ahead;
    route.lookAhead[1] = AIDriver::NextWaypointOnRoute(route.routeId, *ahead);
    return Tracking::passed;
}

void FillLookAhead(DriverRoute& route) {
    for (size_t i = 2; i < route.lookAhead.size(); ++i) {
        Waypoint* const last = route.lookAhead[i - 1];
        Waypoint* const next = AIDriver::NextWaypointOnRoute(route.routeId, *last);
        route.lookAhead[i] = next ? next : last;
    }
}

void NoticeBranch(AIDriver& driver) {
    DriverRoute& route = driver.route;
    route.previousBranchAhead = std::exchange(route.branchAhead, route.Ahead()->branchId);
    const auto went = [&](int from, int to) {
        return route.previousBranchAhead == from && route.branchAhead == to;
    };
    if (went(DriverRoute::mainPath, DriverRoute::pitLane)) {
        if (route.Behind()->branch == route.Ahead()) driver.SetRouteId(route.pitLaneId);
        pitMan->SetHeadingIntoPits(*driver.slot, true);
    }
    if (went(DriverRoute::pitLane, DriverRoute::mainPath)) pitMan->SetHeadingIntoPits(*driver.slot, false);
}

void UpdateSpeedRatio(AIDriver& driver) {
    PathPlace& place = driver.place;
    float reference = std::min(driver.route.Ahead()->speed, 70.0f);
    if (driver.GetState() >= DriverState::formation) reference = std::min(reference, FormationSpeed());
    if (driver.GetState() == DriverState::pitLaneDriving)
        reference = std::min(reference, steward->rules.pitSpeedLimit);
    if (reference > 0.01f) place.speedRatio = place.rawSpeedRatio = place.currentSpeed / reference;
    place.speedRatio = place.currentSpeed > 40 ? 1 : std::min(place.speedRatio, 1.0f);
    if (place.speedRatio > 0.8f) place.lastFastTime = driver.driverClock;
}

void EstimateAcceleration(AIDriver& driver) {
    const Vehicle& car = driver.GetVehicle();
    SpeedPlan& plan = driver.speed;
    const Waypoint* nearest = car.GetNearestWaypoint();
    if (!nearest || nearest->lines.empty()) return;
    const WaypointLine& line = LineOf(*nearest, driver.line.currentLine);
    const float speed = driver.place.currentSpeed;
    plan.availableAccel =
        std::max(0.0f, car.EstimateAcceleration(std::max(speed, plan.targetSpeed), line.crestCurvature,
                                                line.turnCurvature, line.gravity, car.GetGripAt(*nearest)));
    if (driver.IsDriving() || !driver.place.onTrack) return;
    const float corner = car.EstimateCornerSpeed(line.gravity, line.crestCurvature, line.turnCurvature,
                                                 car.GetGripAt(*nearest));
    const float hoped = plan.targetSpeed + 0.7f * plan.availableAccel * AIDriver::stepInterval;
    // When a person drives the car, this is the speed that the other drivers may expect of it.
    plan.targetSpeed = std::min(std::max(hoped, 0.8f * speed), 0.7f * corner);
}

// --- the room -------------------------------------------------------------------------------------

struct Room {
    float left, right, outerLeft, outerRight;
};

Room RoomAt(const AIDriver& driver, const Waypoint& waypoint) {
    if (IsSpur(waypoint)) return {-4, 4, -4, 4};
    const float line = LineAt(driver, waypoint);
    return {-waypoint.roadLeft - line, waypoint.roadRight - line, -waypoint.wallLeft - line,
            waypoint.wallRight - line};
}

// The driver has to move sideways at least as quickly as the road's edge comes towards its line.
void ResetAvoidRates(AIDriver& driver) {
    LateralControl& lateral = driver.lateral;
    const float speed = driver.place.currentSpeed;
    const float pace = 10 * speed * AIDriver::stepInterval / std::max(1.0f, driver.aim.lookAheadDistance);
    lateral.avoidRateLeft = lateral.avoidRateRight = lateral.baseAvoidRateLeft = lateral.baseAvoidRateRight =
        LateralControl::slowestAvoidRate * pace;

    const Waypoint &from = *driver.route.lookAhead[2], &to = *driver.route.lookAhead[3];
    const float time = speed > 0 ? from.segmentLength / speed : FLT_MAX;
    if (time <= 0.001f) return;
    const Room near = RoomAt(driver, from), far = RoomAt(driver, to);
    const float share = AIDriver::stepInterval / time;
    lateral.RaiseBaseAvoidRate(Side::left,
                               std::max(LateralControl::slowestAvoidRate, (near.right - far.right) * share));
    lateral.RaiseBaseAvoidRate(Side::right,
                               std::max(LateralControl::slowestAvoidRate, (far.left - near.left) * share));
}

// The narrowest that the road gets ahead; towards the end of the view a narrowing counts less and less.
void MeasureRoom(AIDriver& driver) {
    const auto& lookAhead = driver.route.lookAhead;
    const float speed = std::max(10.0f, driver.place.speedAlongLine);
    const float fullView = 10 + 0.5f * speed, endOfView = 20 + 1.5f * speed;  // m
    const size_t last = std::min(size_t(2 * driver.aim.targetSegment + 1), lookAhead.size() - 1);

    const Room first = RoomAt(driver, *lookAhead[1]);
    Room room = first;
    float distance = 0;
    for (size_t i = 2; i <= last; ++i) {
        distance += lookAhead[i - 1]->segmentLength;
        if (distance >= endOfView) break;
        const float weight = std::min(1.0f, (endOfView - distance) / (endOfView - fullView));
        const Room here = RoomAt(driver, *lookAhead[i]);
        const auto seen = [&](float Room::*edge) {
            return first.*edge + (here.*edge - first.*edge) * weight;
        };
        room = {std::max(room.left, seen(&Room::left)), std::min(room.right, seen(&Room::right)),
                std::max(room.outerLeft, seen(&Room::outerLeft)),
                std::min(room.outerRight, seen(&Room::outerRight))};
    }
    LateralControl& lateral = driver.lateral;
    const float halfWidth = driver.ownWidth / 2;
    lateral.lateralRoomLeft = room.left + halfWidth;
    lateral.lateralRoomRight = room.right - halfWidth;
    lateral.outerLimitLeft = room.outerLeft + halfWidth;
    lateral.outerLimitRight = room.outerRight - halfWidth;
    ResetAvoidRates(driver);
}

// --- where to look --------------------------------------------------------------------------------

float ChooseLookAheadDistance(const AIDriver& driver) {
    if (IsSpur(*driver.route.Behind())) return 0;
    const auto& steps = driver.talent.stepSpeeds;
    // A slow car with a free road will soon be faster, so it already looks as far ahead as it then has to.
    float speed = driver.place.currentSpeed;
    const float margin = driver.speed.trackSpeedMargin;
    if (margin > 0 && steps[1] > speed && steps[1] > 0.01f)
        speed += std::min(margin, steps[1]) * (1 - speed / steps[1]);
    if (driver.GetState() == DriverState::lookingForGrid) speed /= 2;

    const auto step =
        size_t(std::ranges::find_if(steps, [&](float limit) { return limit > speed; }) - steps.begin());
    const float from = step > 0 ? steps[step - 1] : 0;
    const float span = step < steps.size() ? std::max(1.0f, steps[step] - from) : 1;
    return (float(step) + (speed - from) / span) * driver.talent.stepDistance;
}

void FindTargetSegment(AIDriver& driver) {
    const DriverRoute& route = driver.route;
    SteeringAim& aim = driver.aim;
    const bool atGrid = route.gridPathWaypoint && route.Ahead()->branchId == route.gridPathWaypoint->branchId;
    if (atGrid || route.Ahead() == route.pitEntryWaypoint) {
        aim.targetSegment = 1;
        aim.targetFraction = 0;
        return;
    }
    float distance = driver.place.alongSegment + aim.lookAheadDistance;
    for (size_t i = 0;; ++i) {
        const float length = (LineOf(*route.lookAhead[i + 1], driver.line.currentLine).point -
                              LineOf(*route.lookAhead[i], driver.line.currentLine).point)
                                 .Length();
        if (distance <= length || i == lastTargetSegment) {
            aim.targetSegment = int(i);
            aim.targetFraction = length > 0 ? std::clamp(distance / length, 0.0f, 1.0f) : 0;
            return;
        }
        distance -= length;
    }
}

void PlaceOnLine(AIDriver& driver) {
    PathPlace& place = driver.place;
    const Waypoint &behind = *driver.route.Behind(), &ahead = *driver.route.Ahead();
    place.lateralPosition = LateralPositionAt(behind, place.position);
    place.onTrack = DistanceOffRoad(ahead, place.lateralPosition) <= 2.5f;
    place.forwardSpeedAlongPath = Dot(driver.GetVehicle().velocity, DirectionAt(ahead));

    const LineProjection projection = driver.ProjectOnLine(behind, ahead, driver);
    place.alongSegment = projection.along;
    place.lateralVelocity = projection.lateralSpeed;
    place.speedAlongLine = projection.lineSpeed;
    place.lineError = projection.lateral - driver.lateral.lateralOffset;
    if (behind.branchId == Waypoint::mainPath && place.onTrack) {
        const float share =
            behind.segmentLength > 0 ? std::clamp(projection.along / behind.segmentLength, 0.0f, 1.0f) : 0;
        place.lineLateralPosition =
            std::lerp(place.lateralPosition, LateralPositionAt(ahead, place.position), share);
    }
}

}  // namespace

bool DriverRoute::IsOffMainPath() const { return Ahead() && Ahead()->branchId != Waypoint::mainPath; }

Waypoint* AIDriver::NextWaypointOnRoute(int routeId, const Waypoint& waypoint) {
    const bool turnsOff =
        routeId != DriverRoute::mainPath && waypoint.branch && waypoint.branch->branchId == routeId;
    return turnsOff ? waypoint.branch : waypoint.next;
}

Waypoint* AIDriver::FindCurrentWaypoint() const {
    const Waypoint* hint = route.pathGeneration == aiDatabase->editCounter ? route.Behind() : nullptr;
    return aiDatabase->FindNearestWaypointOnPath(GetVehicle().GetReferencePosition(), hint, route.branchAhead,
                                                 false);
}

void AIDriver::FindPitPath() {
    const int pit = slot->IsSafetyCar() ? 1 : std::max(slot->pit, 0);
    route.pitPathId = aiDatabase->pitStart + pit;
    if (std::exchange(route.pathGeneration, aiDatabase->editCounter) != aiDatabase->editCounter) {
        ClearPathHints();
        route.gridPathWaypoint =
            state == DriverState::lookingForGrid ? aiDatabase->FindBranchEnd(route.routeId) : nullptr;
    }
    Waypoint*& end = route.pitEntryWaypoint;
    end = aiDatabase->FindBranchEnd(route.pitPathId);
    if (!end) end = aiDatabase->FindNearestWaypoint(aiDatabase->GetPitLocation(pit).position, nullptr);
    route.pitLaneId = end ? end->pitLane : DriverRoute::pitLane;
    route.pitSide = end && end->branch ? LateralPositionAt(*end->branch, end->position) : 0;
}

bool AIDriver::UpdatePathPosition() {
    if (!aiDatabase->IsMainPathComplete()) {
        ClearPathHints();
        return false;
    }
    if (route.pathGeneration != aiDatabase->editCounter) FindPitPath();
    ReadPose(place, GetVehicle());
    if (game->IsRunning()) driverClock = float(game->GetSimTime());

    const Tracking tracking = TrackWaypoints(*this);
    if (tracking == Tracking::lost) {
        ClearPathHints();
        return false;
    }
    route.waypointChanged = tracking != Tracking::same;
    EstimateAcceleration(*this);
    if (route.waypointChanged || recovery.recovering) {
        UpdateEdgeSqueeze();
        NoticeBranch(*this);
        FillLookAhead(route);
        UpdateSpeedRatio(*this);
    }
    PlaceOnLine(*this);
    if (tracking == Tracking::passed) {
        Waypoint& passed = *route.Behind();
        plan.wetness.Add(float(passed.road.water));
        if (passed.branchId == Waypoint::mainPath && !route.IsOffMainPath()) {
            route.inPitLane = false;
            const auto& wheels = GetVehicle().wheels;
            if (IsTrackLearningMode() && slot->index == TrackLearning::learningSlot)
                learning.Adapt(passed, place.lineError,
                               {(wheels[0].usage + wheels[1].usage) / 2, speed.turnSumAtTarget, driverClock});
        }
    }
    MeasureRoom(*this);
    aim.lookAheadDistance = ChooseLookAheadDistance(*this);
    FindTargetSegment(*this);
    return state != DriverState::stopped && state != DriverState::retired;
}

LineProjection AIDriver::ProjectOnLine(const Waypoint& from, const Waypoint& to, const AIDriver& car) const {
    const Vec3 origin = LinePointAt(*this, from), end = LinePointAt(*this, to);
    const float length = (end - origin).Length();
    const Vec3 forward = length > 0.01f ? (end - origin) / length : Cross(from.perpendicular, from.normal);
    const Vec3 nose = car.place.position - origin, tail = car.place.tailPosition - origin;
    const float along = Dot(nose, forward);

    // Towards either end of the segment, the sideways axis turns into that of the segment beyond, so that
    // nothing jumps at a waypoint.
    const float share = length > 0.01f ? std::clamp(along / length, 0.0f, 1.0f) : 0.5f;
    Vec3 beyond;
    if (share < 0.5f && from.prev) beyond = origin - LinePointAt(*this, *from.prev);
    if (share > 0.5f && to.next) beyond = LinePointAt(*this, *to.next) - end;
    const Vec3 direction = Vec3Lerp(forward, beyond.Normalized(), std::abs(share - 0.5f)).Normalized();
    const Vec3 right = Cross(from.normal, direction).Normalized();

    const Vec3& velocity = car.GetVehicle().velocity;
    const Vec3 foot = forward * (share * length);
    return {.along = along,
            .lateral = Dot(nose - foot, right),
            .tailAlong = Dot(tail, forward),
            .tailLateral = Dot(tail - foot, right),
            .lineSpeed = Dot(velocity, direction),
            .lateralSpeed = Dot(velocity, right)};
}
