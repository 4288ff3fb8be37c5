// The speed profile of the path: how fast a vehicle can be at each waypoint, and what a lap takes in time and
// fuel.
#include <algorithm>

#include "ai/driver/driving.h"
#include "ai/path/aidatabase.h"
#include "ai/path/drivenlap.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "vehicle/vehicle.h"

namespace {

constexpr float fuelReserve = 1.12f;

// What a speed profile is worked out for: a vehicle on one of the driving lines.
struct Profile {
    const Vehicle& vehicle;
    size_t line;
    float cornering = 1;  // share of what the vehicle could do in bends

    float CornerSpeed(const Waypoint& at) const {
        const WaypointLine& way = at.lines[line];
        return vehicle.EstimateCornerSpeed(way.gravity, way.crestCurvature, way.turnCurvature, at.grip) *
               cornering;
    }
    float Braking(const Waypoint& at, float speed) const {
        const WaypointLine& way = at.lines[line];
        return vehicle.EstimateDeceleration(speed, way.crestCurvature, way.turnCurvature, way.gravity,
                                            at.grip);
    }
    Vehicle::Drive Drive(const Waypoint& at, float speed) const {
        const WaypointLine& way = at.lines[line];
        return vehicle.EstimateAccelerationDetailed(speed, way.crestCurvature, way.turnCurvature, way.gravity,
                                                    at.grip);
    }
};

bool IsUsable(const Waypoint& waypoint) { return waypoint.inUse && !waypoint.lines.empty(); }
bool AreLinked(const Waypoint* from, const Waypoint* to) {
    return from && to && from->next == to && to->prev == from;
}
float DistanceOnLine(const Waypoint& a, const Waypoint& b) {
    return (a.lines[0].point - b.lines[0].point).Length();
}

// Lowers the speeds before a waypoint to those from which the vehicle can brake for it, over `most` waypoints
// at most: on a road without grip the speeds would fall for ever.
void BrakeFor(const Profile& profile, Waypoint* at, size_t most) {
    for (; most > 0 && AreLinked(at->prev, at) && at->cornerSpeed > 0; --most, at = at->prev) {
        Waypoint& before = *at->prev;
        const float speed = at->cornerSpeed, distance = DistanceOnLine(before, *at);
        const float midway = speed + distance / speed * profile.Braking(before, speed) / 2;
        if (midway <= 0) return;
        const float highest = speed + distance / midway * profile.Braking(before, midway);
        if (!(highest < before.cornerSpeed)) return;
        before.cornerSpeed = std::max(highest, 0.0f);
    }
}

// Lowers the speeds after a waypoint to those that the vehicle reaches from it.
void AccelerateFrom(const Profile& profile, Waypoint* at, size_t most) {
    for (; most > 0 && AreLinked(at, at->next) && at->speed > 0; --most, at = at->next) {
        Waypoint& after = *at->next;
        const float speed = at->speed, distance = DistanceOnLine(*at, after);
        const Vehicle::Drive drive = profile.Drive(*at, speed);
        const float midway = speed + distance / speed * drive.acceleration / 2;
        if (midway <= 0) return;
        const float time = distance / midway,
                    reached = speed + time * profile.Drive(*at, midway).acceleration;
        if (!(reached < after.speed)) {
            // Part of the throttle is enough to reach the next waypoint's speed, which takes less fuel.
            const float coasted = speed - time * drive.resistance;
            if (reached > coasted && after.speed > coasted)
                at->fuelRate = drive.targetSpeed * (after.speed - coasted) / (reached - coasted);
            return;
        }
        at->throttle = drive.fraction;
        at->fuelRate = drive.targetSpeed;
        after.speed = std::max(reached, 0.0f);
    }
}

// Works out when the lap reaches a waypoint; false while the waypoint before it has no time yet.
bool TimeWaypoint(Waypoint& at) {
    const Waypoint& before = *at.prev;
    const bool afterLine = at.lapDistance < before.lapDistance;
    if (!afterLine && before.lapTime < 0) return false;
    const float speed = (before.speed + at.speed) / 2;
    const float time =
        speed > 0 ? std::max(0.0f, afterLine ? at.lapDistance : DistanceOnLine(before, at)) / speed : 0;
    at.lapTime = (afterLine ? 0 : before.lapTime) + time;
    at.fuelToHere = (afterLine ? 0 : before.fuelToHere) + time * at.fuelRate;
    return true;
}

void TimeLap(AIDatabase& path) {
    for (Waypoint& waypoint : path.waypoints) waypoint.lapTime = -1;
    path.lapTimeEstimate = path.fuelPerLapEstimate = 0;
    for (Waypoint& start : path.waypoints)
        for (Waypoint* at = &start; at && IsUsable(*at) && at->prev && at->lapTime < 0 && TimeWaypoint(*at);
             at = at->next) {
            if (at->branchId != Waypoint::mainPath) continue;
            path.lapTimeEstimate = std::max(path.lapTimeEstimate, at->lapTime);
            path.fuelPerLapEstimate = std::max(path.fuelPerLapEstimate, at->fuelToHere);
        }
    path.fuelPerLapEstimate *= fuelReserve;
}

// The lowest corner speed of a waypoint and its neighbours, as their line lies now.
float SlowestAround(AIDatabase& path, const Profile& profile, Waypoint& middle) {
    float slowest = FLT_MAX;
    for (Waypoint* waypoint : {middle.prev, &middle, middle.next}) {
        path.ComputeLineGeometry(waypoint, int(profile.line));
        slowest = std::min(slowest, profile.CornerSpeed(*waypoint));
    }
    return slowest;
}

// Moves the line a little to where the vehicle is fastest, but not off the road: each car does this in each
// session, and together they would get it there.
void NudgeLine(AIDatabase& path, const Profile& profile, Waypoint& waypoint) {
    constexpr float halfCar = 1;  // m
    const auto moveTo = [&](float lateral) {
        waypoint.lines[profile.line].lateral = lateral;
        waypoint.UpdateLinePoints();
        waypoint.UpdateDerived();
    };
    const float original = waypoint.lines[profile.line].lateral;
    float best = SlowestAround(path, profile, waypoint), kept = original;
    for (int step = 0; step < 10; ++step) {
        const float tried = original - 0.045f + 0.01f * float(step);
        if (tried < original ? tried < halfCar - waypoint.roadLeft : tried > waypoint.roadRight - halfCar)
            continue;
        moveTo(tried);
        if (const float speed = SlowestAround(path, profile, waypoint); speed > best)
            best = speed, kept = tried;
    }
    moveTo(kept);
}

void FindSpeeds(AIDatabase& path, const Profile& profile) {
    path.minCornerSpeed = 99999.9f;
    for (Waypoint& waypoint : path.waypoints) {
        if (!IsUsable(waypoint)) continue;
        waypoint.cornerSpeed = profile.CornerSpeed(waypoint);
        if (waypoint.branchId == Waypoint::mainPath)
            path.minCornerSpeed = std::min(path.minCornerSpeed, waypoint.cornerSpeed);
    }
    for (Waypoint& waypoint : path.waypoints) BrakeFor(profile, &waypoint, path.waypoints.size());
    for (Waypoint& waypoint : path.waypoints) {
        waypoint.speed = waypoint.cornerSpeed;
        waypoint.throttle = 1;
        waypoint.fuelRate = waypoint.fuelToHere = 0;
    }
    for (Waypoint& waypoint : path.waypoints) AccelerateFrom(profile, &waypoint, path.waypoints.size());
    TimeLap(path);
}

}  // namespace

void AIDatabase::ComputePathSpeeds(Vehicle& vehicle) {
    Expect(HoldsSteps());
    AIDriver& driver = *vehicle.slot->aiDriver;
    const auto first = std::ranges::find_if(waypoints, IsUsable);
    if (first == waypoints.end()) return;
    const Profile profile{vehicle, LineIndexOf(*first, driver.talent.drivingLine)};
    OptimiseLines(vehicle);
    // When the lines stay where they are, they have been measured already, once for the whole field.
    if (playerFile->autoLineSmooth != 0) ComputeLineGeometry();

    FindSpeeds(*this, profile);
    for (Waypoint& waypoint : waypoints)
        if (IsUsable(waypoint)) waypoint.UpdateDerived();

    driver.estimates.predictedLapTime = lapTimeEstimate;
    driver.estimates.fuelUsePerLap = fuelPerLapEstimate;
    if (minCornerSpeed > 0) driver.estimates.minCornerSpeed = minCornerSpeed;
}

float EstimateDrivenLapTime(const AIDriver& driver) {
    AIDatabase& path = *aiDatabase;
    const auto first = std::ranges::find_if(path.waypoints, IsUsable);
    if (first == path.waypoints.end()) return -1;
    const std::vector<Waypoint> kept = path.waypoints;
    const std::array estimates{path.minCornerSpeed, path.lapTimeEstimate, path.fuelPerLapEstimate};
    const DriverTalent& talent = driver.talent;
    FindSpeeds(path, {*driver.slot->vehicle, LineIndexOf(*first, talent.drivingLine),
                      std::lerp(1.0f, talent.speedCeiling, talent.cornerEffect)});
    const float time = path.lapTimeEstimate;
    std::ranges::copy(kept, path.waypoints.begin());  // in place, since their links point there
    path.minCornerSpeed = estimates[0], path.lapTimeEstimate = estimates[1];
    path.fuelPerLapEstimate = estimates[2];
    return time;
}

void AIDatabase::OptimiseLines(Vehicle& vehicle) {
    Expect(HoldsSteps());
    const int32_t chosen = playerFile->autoLineSmooth;
    for (size_t line = 0; line < std::min<size_t>(drivingLines.size(), Waypoint::maxLines); ++line) {
        if (!(chosen >> line & 1)) continue;
        const Profile profile{vehicle, line};
        std::vector<std::pair<float, int32_t>> slowestFirst;
        for (Waypoint& waypoint : waypoints) {
            if (!IsUsable(waypoint) || waypoint.branchId != Waypoint::mainPath || !waypoint.prev ||
                !waypoint.next)
                continue;
            ComputeLineGeometry(&waypoint, int(line));
            slowestFirst.emplace_back(profile.CornerSpeed(waypoint), waypoint.index);
        }
        std::ranges::sort(slowestFirst);
        for (const auto& [speed, index] : slowestFirst) NudgeLine(*this, profile, *GetWaypoint(index));
    }
}
