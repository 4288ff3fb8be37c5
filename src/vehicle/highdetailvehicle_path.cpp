// Driver aids that know the track: braking and steering help, the automatic pit approach, and turning a spun
// car round.
#include "ai/aidatabase.h"
#include "ai/waypoint.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/vehicleslot.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclepitstate.h"
#include "vehicle/highdetailvehicle.h"
#include "vehicle/stepinput.h"
#include "world/weathersample.h"

namespace {

constexpr double pi = 3.141592653589793;
constexpr double degree = pi / 180;

double Wrap(double angle) { return std::remainder(angle, 2 * pi); }

// Seen from above, to the right from straight ahead along -z.
double HeadingOf(const Vec3d& direction) { return std::atan2(-direction.x, -direction.z); }

Vec3d Flat(const Vec3d& v) { return {v.x, 0, v.z}; }

double LineLateral(const Waypoint& waypoint) {
    return waypoint.lines.empty() ? 0 : double(waypoint.lines.front().lateral);
}

// Where the car is on the path.
struct PathPlace {
    const Waypoint* waypoint = nullptr;
    double along = 0;   // share of the way to the next one
    double speed = 0;   // m/s, recommended
    double offset = 0;  // m to the right of the path
    bool onRoad = true;

    PathPlace(const Waypoint& start, const Vec3d& position) : waypoint(&start) {
        const Waypoint& next = start.next ? *start.next : start;
        const Vec3d from(start.position), way = Flat(Vec3d(next.position) - from);
        const double length = way.LengthSquared();
        along = length > 0 ? std::clamp(Dot(position - from, way) / length, 0.0, 1.0) : 0;
        speed = double(start.speed) + along * double(next.speed - start.speed);
        offset = Dot(position - (from + way * along), Vec3d(start.perpendicular));
        onRoad = offset <= double(start.roadRight) && -offset <= double(start.roadLeft);
    }

    // The racing line's point so far ahead, shifted sideways.
    Vec3d Ahead(double distance, double shift) const {
        const Waypoint* at = waypoint;
        double share = along;
        for (int i = 0; i < 200 && at->next && at->next != at; ++i) {
            const Vec3d way = Flat(Vec3d(at->next->position - at->position));
            const double length = way.Length(), left = (1 - share) * length;
            if (distance <= left) {
                const double here = length > 0 ? share + distance / length : share;
                const double lateral =
                    LineLateral(*at) + here * (LineLateral(*at->next) - LineLateral(*at)) + shift;
                return Vec3d(at->position) + Vec3d(at->next->position - at->position) * here +
                       Vec3d(at->perpendicular) * lateral;
            }
            distance -= left;
            share = 0;
            at = at->next;
        }
        return Vec3d(at->position) + Vec3d(at->perpendicular) * (LineLateral(*at) + shift);
    }
};

}  // namespace

// Slows down as the margin (m/s) to something ahead shrinks.
void HighDetailVehicle::KeepMargin(double margin, double& gas, double& braking) {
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
    if (aiDatabase && (!cache.waypoint || (chassis->position - cache.position).Length() > staleAfter)) {
        cache.waypoint = aiDatabase->FindNearestWaypoint(Vec3(chassis->position), cache.waypoint);
        cache.position = chassis->position;
    }
    return cache.waypoint;
}

void HighDetailVehicle::FollowPath(StepInput& input) {
    const int braking = input.aids[aidBrakeHelp], steeringLevel = input.aids[aidSteeringHelp];
    if (braking == 0 && steeringLevel == 0) return;
    const Waypoint* const waypoint = FindWaypoint(pathWaypoint);
    if (!waypoint) return;
    const PathPlace place(*waypoint, chassis->position);
    if (braking > 0) HelpBraking(braking, place.speed * (specialControl ? 0.875 : 1), *waypoint);
    const double pitShift = input.inPits ? ApproachStall(place.offset) : 0;
    if (steeringLevel == 0) return;
    const double lookAhead = std::max(0.0, GetForwardSpeed()) * 0.29 + 3;
    HelpSteering(steeringLevel, place.Ahead(lookAhead, pitShift));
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

// How fast the car may be to stop before the edge of the road that it is heading for.
double HighDetailVehicle::FindSpeedToEdge(const Waypoint& start) const {
    const Vec3d heading = Flat(-chassis->orientation.Column(2)).Normalized();
    const Vec3d right = {-heading.z * -1, 0, -heading.x};  // of the heading, seen from above
    double nearest = 500, clearance = 3, alignment = 1;    // m
    const Waypoint* at = &start;
    for (int i = 0; i < 25 && at; ++i, at = at->next) {
        const Vec3d across(at->perpendicular);
        const bool facesRight = Dot(heading, across) > 0;
        const Vec3d edge =
            Vec3d(at->position) + across * (facesRight ? double(at->roadRight) : -double(at->roadLeft));
        const Vec3d offset = Flat(edge - chassis->position);
        const double ahead = Dot(offset, heading), aside = std::fabs(Dot(offset, right));
        if (ahead <= 0 || aside >= 20 || ahead >= nearest) continue;
        nearest = ahead;
        clearance = std::min(aside, 3.0);
        alignment = std::fabs(Dot(heading, Vec3d(-across.z, 0, across.x)));
    }
    const double straight = alignment > 0.95 ? (alignment - 0.95) * 269.99994 : 0;
    return 0.8 * nearest + 14 + 3.1666667 * (3 - clearance) + straight;
}

void HighDetailVehicle::HelpSteering(int level, const Vec3d& target) {
    const double forward = GetForwardSpeed();
    const double error =
        Wrap(HeadingOf(target - chassis->position) - HeadingOf(-chassis->orientation.Column(2)));
    if (steeringLock.current <= 0) return;
    double wanted = std::clamp(error / steeringLock.current, -1.0, 1.0);
    if (forward < 2) wanted *= std::clamp(0.5 * forward, -1.0, 1.0);
    if (level >= 3) {
        constexpr double driversShare = 0.15;
        steering = std::clamp(steering, wanted - driversShare, wanted + driversShare);
        steering = std::clamp(steering, -1.0, 1.0);
        return;
    }
    double most = (level == 1 ? 9.5 : 6.5) * degree / steeringLock.current;
    if (wanted * steering > 0) most = std::max(most, std::fabs(wanted));
    steering = std::clamp(steering, -most, most);
}

// Drives to the stall and stops there; gives how far the target lies to the right of the racing line.
double HighDetailVehicle::ApproachStall(double pathOffset) {
    if (currentGear < 0) RequestGear(0, GearReason::automatic);
    const VehicleSlot::Place stall = owner->GetPitLocation();
    Matrix33 orientation;
    orientation.SetEuler(stall.angles);
    const Vec3d ahead(-orientation.Column(2));
    const Vec3d offset = Vec3d(stall.position) - GetReferencePointWorld();
    const double distance = Dot(offset, ahead), speed = Dot(chassis->velocity, ahead);
    double gas = throttle, braking = brake;
    KeepMargin((distance + 0.5) / 2 - speed, gas, braking);
    constexpr double sideways = 3, range = 25;  // m
    ForEachCarAhead(sideways, range, [&](double, double itsSpeed) {
        KeepMargin(itsSpeed - GetForwardSpeed() + 9, gas, braking);
    });
    throttle = gas, brake = braking;

    // In and out of the stall on half a wave each.
    const double side = Dot(offset, Vec3d(-orientation.Column(0))) + pathOffset;
    const double reach = 2 * std::fabs(side) + 11.5, behind = -distance;
    constexpr double length = 7.5;  // m, of the straight piece
    if (behind > length - reach && behind <= 0) return side * std::cos(pi * behind / (2 * (reach - length)));
    if (behind > 0 && behind < length) return side;
    if (behind >= length && behind < reach)
        return side * std::cos(pi * (behind - length) / (2 * (reach - length)));
    return 0;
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
    const PathPlace place(*waypoint, chassis->position);
    const Vec3d next(waypoint->next->position);
    const Vec3d wanted = place.onRoad ? next - Vec3d(waypoint->position) : next - chassis->position;
    const double error = Wrap(HeadingOf(wanted) - HeadingOf(-chassis->orientation.Column(2)));
    constexpr double tolerance = 0.31415927, turn = 19000, damping = 1100;  // rad, N m, N m s
    if (std::fabs(error) > tolerance) {
        aidTorque += up * (std::copysign(turn, error) - damping * Dot(chassis->angularVelocity, up));
        if (input.inPits) brake = 1;
    } else if (!place.onRoad && level >= 2) {
        constexpr double push = 2000;  // N
        aidForce -= chassis->orientation.Column(2) * push;
    }
}
