// Driver aids that know the track: braking and steering help, and turning a spun car round. What drives
// without the driver is in autopilot.cpp.
#include "ai/driver/driving.h"
#include "ai/path/aidatabase.h"
#include "ai/path/waypoint.h"
#include "foundation/units.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/vehicleslot.h"
#include "racecontrol/field.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "vehicle/vehiclegeometry.h"
#include "world/weather/weathersample.h"

namespace {

double Wrap(double angle) { return std::remainder(angle, 2 * pi); }

// The heading of a direction, seen from above: 0 along -z, positive to the right.
double HeadingOf(const Vec3d& direction) { return std::atan2(-direction.x, -direction.z); }

double LineLateral(const Waypoint& waypoint) {
    return waypoint.lines.empty() ? 0 : double(waypoint.lines.front().lateral);
}

// Where the car is on the path.
struct PlaceOnPath {
    const Waypoint* waypoint = nullptr;
    double along = 0;   // share of the way to the next waypoint
    double speed = 0;   // m/s, recommended
    double offset = 0;  // m to the right of the path
    bool onRoad = true;

    PlaceOnPath(const Waypoint& start, const Vec3d& position) : waypoint(&start) {
        const Waypoint& next = start.next ? *start.next : start;
        const Vec3d from(start.position), way = Flat(Vec3d(next.position) - from);
        const double length = way.LengthSquared();
        along = length > 0 ? std::clamp(Dot(position - from, way) / length, 0.0, 1.0) : 0;
        speed = double(start.speed) + along * double(next.speed - start.speed);
        offset = Dot(position - (from + way * along), Vec3d(start.perpendicular));
        onRoad = offset <= double(start.roadRight) && -offset <= double(start.roadLeft);
    }

    // The point `distance` m ahead on the racing line, or on that of the branch, and `shift` m to the right.
    Vec3d Ahead(double distance, double shift, int branch) const {
        const Waypoint* at = waypoint;
        double share = along;
        for (int i = 0; i < 200 && !at->IsChainEnd(); ++i) {
            const Waypoint& next = *AIDriver::NextWaypointOnRoute(branch, *at);
            const Vec3d way = Flat(Vec3d(next.position - at->position));
            const double length = way.Length(), left = (1 - share) * length;
            if (distance <= left) {
                const double here = length > 0 ? share + distance / length : share;
                const double lateral =
                    LineLateral(*at) + here * (LineLateral(next) - LineLateral(*at)) + shift;
                return Vec3d(at->position) + Vec3d(next.position - at->position) * here +
                       Vec3d(at->perpendicular) * lateral;
            }
            distance -= left;
            share = 0;
            at = &next;
        }
        return Vec3d(at->position) + Vec3d(at->perpendicular) * (LineLateral(*at) + shift);
    }
};

constexpr int forksSeenWithin = 60;  // waypoints

bool SteersTowards(int lane, const Waypoint& from, double ownSteering) {
    constexpr double meant = 0.5;  // share of the full lock from which on a driver means it
    const Waypoint* at = &from;
    for (int i = 0; i < forksSeenWithin && !at->IsChainEnd(); ++i, at = at->next)
        if (at->branch && at->branch->branchId == lane)
            return (at->branch->pitSideLeft ? -ownSteering : ownSteering) > meant;
    return false;
}

// The path to follow at forks. A driver who has asked for a stop is led into the pits, unless they are
// closed. For a penalty there is no such request: a driver who has one to serve steers towards the pits
// himself.
int ChooseBranch(const VehicleSlot* slot, const Waypoint& from, double ownSteering) {
    if (!slot) return Waypoint::mainPath;
    const int lane = slot->aiDriver->route.pitLaneId;
    const VehiclePitState& pit = *slot->pitState;
    const bool servesPenalty = steward->caution.state == YellowState::none &&
                               slot->scoring->penalties.GetNextInPits().kind != noPenalty;
    const bool isLedIn = pit.WantsStop() && pit.CanPitNow();
    const bool comesIn = isLedIn || ((pit.WantsStop() || servesPenalty) &&
                                     (from.branchId == lane || SteersTowards(lane, from, ownSteering)));
    return comesIn ? lane : int(Waypoint::mainPath);
}

// m from a waypoint to where the pit lane's speed limit begins, if that lies ahead.
std::optional<double> FindSpeedLimit(const Waypoint& from, int branch) {
    const Waypoint* at = &from;
    double distance = 0;
    for (int i = 0; i < forksSeenWithin && !at->IsChainEnd(); ++i) {
        if (at->specialEvent == Waypoint::speedLimit) return distance;
        distance += double(at->segmentLength);
        at = AIDriver::NextWaypointOnRoute(branch, *at);
    }
    return {};
}

// Where the path goes on from a waypoint: into the pit lane, or past it. The road runs beside the beginning
// of the lane. A driver who steers past the lane has changed his mind, and so has one who takes back his
// request while he is still on the road.
const Waypoint& ChooseWay(const Waypoint& waypoint, int branch, const Vec3d& position) {
    constexpr float clearlyNearer = 4, halfWidth = 1;  // m
    const Waypoint* const next = AIDriver::NextWaypointOnRoute(branch, waypoint);
    if (next != waypoint.next) return *next;
    const Waypoint* const road = waypoint.branch;
    if (waypoint.branchId == Waypoint::mainPath || !road || road->branchId != Waypoint::mainPath)
        return waypoint;
    const auto lateral = [&](const Waypoint& at) { return LateralPositionAt(at, Vec3(position)); };
    const bool steersPast = std::fabs(lateral(waypoint)) - std::fabs(lateral(*road)) > clearlyNearer;
    const bool staysOut = branch == Waypoint::mainPath &&
                          DistanceOffRoad(*road, lateral(*road)) < -halfWidth &&
                          FindSpeedLimit(waypoint, branch);
    return steersPast || staysOut ? *road : waypoint;
}

// The highest speed, in m/s, from which the car can still slow down to the pit lane's limit before that
// begins.
double FindSpeedIntoPits(const PlaceOnPath& place, int branch) {
    constexpr double deceleration = 3;  // m/s²: so low that even a car without its wing makes the turn
    const std::optional<double> distance = FindSpeedLimit(*place.waypoint, branch);
    if (!distance) return std::numeric_limits<double>::infinity();
    const double limit = double(steward->rules.pitSpeedLimit);
    const double left = *distance - place.along * double(place.waypoint->segmentLength);
    return std::sqrt(limit * limit + 2 * deceleration * std::max(left, 0.0));
}

}  // namespace

void AidPedals::KeepMargin(double margin) {
    if (margin < -5)
        gas = 0, braking = 1;
    else if (margin < 0)
        gas = 0, braking = std::max(braking, -0.2 * margin);
    else if (margin < 5)
        gas = std::min(gas, 0.2 * margin);
}

void HighDetailVehicle::ForEachCarAhead(double sideways, double ahead,
                                        const std::function<void(double, double)>& visit) const {
    if (!dynMan) return;
    const Vec3d back = chassis->orientation.Column(2), left = chassis->orientation.Column(0);
    for (int i = 0; i < dynMan->GetActiveCount(); ++i) {
        const VehicleSlot* const slot = dynMan->GetSlot(i);
        if (!slot || slot == owner || !slot->IsInUse()) continue;
        const Vec3d offset = Vec3d(slot->vehicle->GetReferencePosition()) - chassis->position;
        const double distance = -Dot(offset, back);
        if (distance > 0 && distance < ahead && std::fabs(Dot(offset, left)) < sideways)
            visit(distance, -Dot(Vec3d(slot->vehicle->GetWorldVelocity()), back));
    }
}

const Waypoint* HighDetailVehicle::FindWaypoint(PathCache& cache) const {
    constexpr double staleAfter = 0.1;  // m
    if (!aiDatabase) return nullptr;
    if (cache.edition != aiDatabase->editCounter) cache = {.edition = aiDatabase->editCounter};
    if (!cache.waypoint || (chassis->position - cache.position).Length() > staleAfter) {
        cache.waypoint = aiDatabase->FindNearestWaypoint(Vec3(chassis->position), cache.waypoint);
        cache.position = chassis->position;
    }
    return cache.waypoint;
}

void HighDetailVehicle::FollowPath(StepInput& input) {
    const int braking = input.aids[aidBrakeHelp], steeringLevel = input.aids[aidSteeringHelp];
    if (braking == 0 && steeringLevel == 0) return;
    const Waypoint* waypoint = FindWaypoint(pathWaypoint);
    if (!waypoint) return;
    const int branch =
        specialControl ? Waypoint::mainPath : ChooseBranch(owner, *waypoint, unfilteredSteering);
    const bool turnsBack = waypoint->branchId != Waypoint::mainPath;
    // The next search goes on from this waypoint.
    waypoint = pathWaypoint.waypoint = &ChooseWay(*waypoint, branch, chassis->position);
    PlaceOnPath place(*waypoint, chassis->position);
    if (turnsBack && waypoint->branchId == Waypoint::mainPath)
        besideLine = place.offset - LineLateral(*waypoint);  // so the car comes back to the line gently
    const bool headsForPits = branch != Waypoint::mainPath || waypoint->branchId != Waypoint::mainPath;
    if (headsForPits && owner && !owner->pitState->inPitLane)
        place.speed = std::min(place.speed, FindSpeedIntoPits(place, branch));
    if (braking > 0) HelpBraking(braking, place.speed * (specialControl ? 0.875 : 1), *waypoint);
    const bool starts = owner && game->IsRaceSession() && !IsSessionUnderway();
    if (steeringLevel < 3 || input.inPits || specialControl || starts) besideLine = 0;
    double shift = input.inPits ? DriveThroughPits(input, place.offset) : besideLine;
    if (steeringLevel == 0) return;
    if (steeringLevel >= 3 && !input.inPits && owner && owner->pitState->inPitLane) {
        // Steers into the stall if the driver brakes for it, and out again, but not on the way from the
        // garage.
        constexpr double braking = 6, spare = 3, beyondStall = 2;  // m/s², m, m
        const VehiclePitState& pit = *owner->pitState;
        const StallPlace stall = FindStall(place.offset);
        const bool canStop = stall.closingSpeed * stall.closingSpeed < 2 * braking * (stall.distance + spare);
        const bool stops = pit.state == PitStatus::approaching && canStop && !pit.passesStall;
        if ((stops || pit.stopMade) && std::fabs(place.offset) < std::fabs(stall.side) + beyondStall)
            shift = stall.GetShift();
    }
    const double lookAhead = std::max(0.0, GetForwardSpeed()) * 0.29 + 3;
    Vec3d target = place.Ahead(lookAhead, shift, branch);
    if (specialControl) KeepStartSpeed(FindStartPlace(target));
    HelpSteering(input, target);
}

void HighDetailVehicle::HelpBraking(int level, double recommended, const Waypoint& waypoint) {
    const double speed = chassis->velocity.Length(), wet = GetPhysicsWeather().GetWetness();
    if (const double grip = (wetGripFactor - 1) * wet + 1; wet > 0 && grip > 0)
        recommended *= (std::sqrt(grip) + grip) / 2;
    constexpr double early = 3;  // m/s
    if (speed > recommended - early) {
        const double demand = speed >= recommended ? 1 : (speed - recommended) / early + 1;
        if (level == 1) {
            if (demand > brake) brake = (demand + brake) / 2;
        } else {
            brake = std::max(brake, demand);
            throttle = std::min(throttle, 1 - demand);
        }
    }
    constexpr double slow = 14, band = 13;  // m/s
    if (level < 2 || speed <= slow) return;
    const double allowed = FindSpeedToEdge(waypoint);
    if (speed > allowed) {
        throttle = 0;
        brake = std::max(brake, std::min((speed - allowed) / band, 1.0));
    } else if (allowed - speed < band) {
        throttle = std::min(throttle, (allowed - speed) / band);
    }
}

// How fast the car may be to stop before the edge of the road that it is heading for. An edge that runs along
// with the car's heading does not count: otherwise no car could be fast on a straight.
double HighDetailVehicle::FindSpeedToEdge(const Waypoint& start) const {
    const Vec3d heading = Flat(-chassis->orientation.Column(2)).Normalized();
    const Vec3d right = {heading.z, 0, -heading.x};
    double nearest = 500, beyond = 3, alignment = 1;  // m, m, cosine
    const Waypoint* at = &start;
    for (int i = 0; i < 25 && at; ++i, at = at->next) {
        const Vec3d across(at->perpendicular);
        const bool facesRight = Dot(heading, across) > 0;
        const Vec3d edge =
            Vec3d(at->position) + across * (facesRight ? double(at->roadRight) : -double(at->roadLeft));
        const Vec3d offset = Flat(edge - chassis->position);
        const double ahead = Dot(offset, heading), room = Dot(offset, right) * (facesRight ? 1 : -1);
        if (ahead <= 0 || ahead >= nearest || room > 0 || room <= -20) continue;
        nearest = ahead;
        beyond = std::min(-room, 3.0);
        alignment = std::fabs(Dot(heading, Vec3d(-across.z, 0, across.x)));
    }
    const double straight = alignment > 0.95 ? (alignment - 0.95) * 269.99994 : 0;
    return 0.8 * nearest + 14 + 3.1666667 * (3 - beyond) + straight;
}

// Full steering help would keep the car on its line even behind another one that stands there. So near other
// cars the driver can move it aside, by steering more than the aid does. Alone it comes back to the line.
void HighDetailVehicle::MoveBesideLine(double helped) {
    constexpr double reach = 25, edge = 1.3;  // m
    constexpr double aside = 2, back = 1.5;   // m/s
    bool isNear = false;
    for (int i = 0; dynMan && i < dynMan->GetActiveCount(); ++i) {
        const VehicleSlot* const slot = dynMan->GetSlot(i);
        isNear |= slot && slot != owner && slot->IsInUse() &&
                  (Vec3d(slot->vehicle->GetReferencePosition()) - chassis->position).Length() < reach;
    }
    const double own = unfilteredSteering;
    const double beyond = own - std::clamp(helped, std::min(own, 0.0), std::max(own, 0.0));
    besideLine += (isNear ? aside * beyond : std::clamp(-besideLine / stepLength, -back, back)) * stepLength;

    const Waypoint& here = *pathWaypoint.waypoint;
    const double line = LineLateral(here);
    besideLine = std::clamp(besideLine, std::min(edge - double(here.roadLeft) - line, 0.0),
                            std::max(double(here.roadRight) - edge - line, 0.0));
}

void HighDetailVehicle::HelpSteering(const StepInput& input, const Vec3d& target) {
    const int level = input.aids[aidSteeringHelp];
    const double forward = GetForwardSpeed();
    const double error =
        Wrap(HeadingOf(target - chassis->position) - HeadingOf(-chassis->orientation.Column(2)));
    if (steeringGear.lock.current <= 0) return;
    double wanted = std::clamp(error / steeringGear.lock.current, -1.0, 1.0);
    if (forward < 2) wanted *= std::clamp(0.5 * forward, -1.0, 1.0);
    if (level >= 3) {  // the car steers, and the driver a little
        MoveBesideLine(wanted);
        constexpr double driversShare = 0.15, straightBefore = 2;  // share of the lock; m before the stall
        wanted *= std::clamp(std::fabs(input.stallDistance) / straightBefore, 0.0, 1.0);
        steering = std::clamp(wanted + std::clamp(steering, -driversShare, driversShare), -1.0, 1.0);
        return;
    }
    double most = (level == 1 ? 9.5 : 6.5) * radiansPerDegree / steeringGear.lock.current;
    if (wanted * steering > 0) most = std::max(most, std::fabs(wanted));
    // A driver who turns round on the road, or parks, needs all of the lock.
    constexpr double fullLockBelow = 5, limitedFrom = 15;  // m/s
    const double speed = chassis->velocity.Length();
    most =
        std::lerp(1.0, most, std::clamp((speed - fullLockBelow) / (limitedFrom - fullLockBelow), 0.0, 1.0));
    steering = unfilteredSteering * std::min(input.steeringShare, most);
}

void HighDetailVehicle::RecoverFromSpin(const StepInput& input) {
    const int level = input.aids[aidSpinRecovery];
    const Vec3d up = chassis->orientation.Column(1);
    if (level == 0 || chassis->velocity.LengthSquared() >= 4 || up.y <= 0.5) return;
    const Waypoint* const waypoint = FindWaypoint(recoveryWaypoint);
    if (!waypoint || !waypoint->next) return;
    constexpr double stopRange = 3;  // m: a car may stand as it likes in its garage
    if (owner && (Vec3d(owner->GetGarageLocation().position) - chassis->position).Length() < stopRange)
        return;
    const PlaceOnPath place(*waypoint, chassis->position);
    const Vec3d next(waypoint->next->position);
    const Vec3d wanted = place.onRoad ? next - Vec3d(waypoint->position) : next - chassis->position;
    const double error = Wrap(HeadingOf(wanted) - HeadingOf(-chassis->orientation.Column(2)));
    constexpr double tolerance = 0.31415927, turn = 19000, damping = 1100;  // rad, N m, N m s
    if (std::fabs(error) > tolerance) {
        aidTorque += up * (std::copysign(turn, error) - damping * Dot(chassis->angularVelocity, up));
        if (input.inPits) throttle = 0, brake = 1;
    } else if (!place.onRoad && level >= 2) {
        constexpr double push = 2000;  // N
        aidForce -= chassis->orientation.Column(2) * push;
    }
}
