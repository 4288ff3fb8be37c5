// An AI driver looks round: which cars are near and how they lie, and which slow ones it would catch.
#include <algorithm>

#include "ai/driver/driving.h"
#include "ai/path/aidatabase.h"
#include "racecontrol/steward.h"
#include "vehicle/vehicle.h"

namespace {

constexpr float overlapGap = Neighbour::overlapGap;

template <class Function>
void ForOtherCarsAt(const AIDriver& driver, const Waypoint& waypoint, Function function) {
    for (size_t i = 0; i < waypoint.occupants.size() && waypoint.occupants[i] >= 0; ++i) {
        VehicleSlot* other = waypoint.GetOccupant(int(i));
        if (other && other != driver.slot && other->IsInUse()) function(*other->aiDriver);
    }
}

// m sideways to the nearer end of the other car; next to nothing when that lies across the driver's way.
float LateralGapOf(float nose, float tail) {
    if (nose * tail > 0) return std::abs(nose) < std::abs(tail) ? nose : tail;
    return nose + tail > 0 ? overlapGap : -overlapGap;
}

float SortKeyOf(const Neighbour& neighbour, float ownWidth) {
    const float beside = std::abs(neighbour.lateralGap), distance = neighbour.neighbourDistance;
    if (neighbour.IsAlongside()) {
        const float clear = std::max(0.0f, beside - ownWidth);
        return clear * clear;
    }
    const float inTheWay = distance > 0 ? std::max(0.0f, 1 - beside / (1.25f * ownWidth)) : 0;
    return beside * beside + distance * distance + inTheWay * neighbour.relSpeed;
}

// `start` is the distance in m from the driver's nose to the waypoint.
void Notice(AIDriver& driver, const AIDriver& other, const Waypoint& waypoint, const Waypoint& next,
            float start) {
    auto& neighbours = driver.traffic.neighbours;
    if (std::ranges::count(neighbours, other.slot, &Neighbour::neighbourCar)) return;
    // A car that has spun may have its nose in the grass and its tail on the road.
    const auto offRoad = [&](const Vec3& end) {
        return DistanceOffRoad(waypoint, LateralPositionAt(waypoint, end));
    };
    if (std::min(offRoad(other.place.position), offRoad(other.place.tailPosition)) >
        1 + 4.5f * other.place.speedRatio)
        return;

    const LineProjection seen = driver.ProjectOnLine(waypoint, next, other);
    // A person's car counts where it will be in two steps, since a person gives no warning.
    const float shift = (other.IsDriving() ? 0 : seen.lateralSpeed * 2 * AIDriver::stepInterval) -
                        driver.lateral.lateralOffset;
    const float nose = start + seen.along, tail = start + seen.tailAlong, error = driver.place.lineError;

    Neighbour entry{.neighbourCar = other.slot, .foundAt = &waypoint};
    entry.lateralGap = LateralGapOf(seen.lateral + shift - error, seen.tailLateral + shift - error);
    entry.neighbourOffset = error + entry.lateralGap;
    entry.neighbourDistance = nose >= 0 ? std::min(nose, tail) : nose;
    entry.neighbourLateralSpeed = seen.lateralSpeed;
    entry.neighbourLineSpeed = seen.lineSpeed;
    entry.neighbourAccel = other.place.speedChange;
    entry.relLateralSpeed = seen.lateralSpeed - driver.place.lateralVelocity;
    entry.relSpeed = seen.lineSpeed - driver.place.speedAlongLine;
    entry.relation = driver.ClassifyNeighbour(other, nose, entry.lateralGap, nose + entry.relSpeed, tail);
    entry.sortKey = SortKeyOf(entry, driver.ownWidth);

    const auto place = std::ranges::upper_bound(neighbours, entry.sortKey, {}, &Neighbour::sortKey);
    if (place == neighbours.end()) return;
    std::shift_right(place, neighbours.end(), 1);
    *place = entry;
}

// Gives the speed at which the driver may pass a slow car, and begins to move out of that car's way.
float SteerRound(AIDriver& driver, const Obstacle& obstacle, float scanDistance, float limitSoFar) {
    const Waypoint& waypoint = *obstacle.waypoint;
    const PathPlace& place = obstacle.car->aiDriver->place;
    const float line = driver.GetBlendedLineOffset(waypoint, driver.lateral.lateralOffset);
    // The slow car may stand across the road, so its nose and its tail both count.
    const auto [leftEnd, rightEnd] = std::minmax({LateralPositionAt(waypoint, place.position) - line,
                                                  LateralPositionAt(waypoint, place.tailPosition) - line});
    const float gap = std::clamp(driver.place.lineError, leftEnd, rightEnd) - driver.place.lineError,
                speed = driver.place.currentSpeed;

    if (scanDistance < speed) {
        const float clearance = 3 + std::max(0.0f, 1 - 0.05f * obstacle.speed);
        const float wide = clearance * scanDistance / speed;
        const bool passLeft = ChooseWayRound(driver, *obstacle.car->aiDriver, waypoint) == Side::left;
        if (passLeft)
            driver.lateral.NarrowUpperBound(leftEnd - wide);
        else
            driver.lateral.NarrowLowerBound(rightEnd + wide);
        driver.RaiseAvoidRateScaled(passLeft ? Side::left : Side::right, AIDriver::stepInterval * wide);
    }
    // How much faster than the slow car the driver may pass it, in m/s.
    const float passing = limitSoFar >= 40 ? 40 : 10 + 15 * (1 - 0.025f * limitSoFar);
    const float beside = std::abs(gap);
    return obstacle.speed + (beside > 10 ? 120 : passing * std::min(1.0f, beside * 0.2f));
}

// Whether both cars are in the pits. Only there does the safety car slow down for a car ahead. If it did so
// for one that stays on the track, it would be pressed off the pit road and miss the entry's line.
bool QueuesForPits(const AIDriver& driver, const VehicleSlot* ahead) {
    return driver.route.IsOffMainPath() && ahead && ahead->aiDriver->route.IsOffMainPath();
}

}  // namespace

// The nearer side, if the road is wide enough there, else the wider one.
Side ChooseWayRound(const AIDriver& driver, const AIDriver& standing, const Waypoint& waypoint) {
    const auto [leftEnd, rightEnd] = std::minmax({LateralPositionAt(waypoint, standing.place.position),
                                                  LateralPositionAt(waypoint, standing.place.tailPosition)});
    const float left = leftEnd + waypoint.roadLeft, right = waypoint.roadRight - rightEnd;
    const float needed = 2 * driver.ownWidth;
    if (std::min(left, right) < needed) return left > right ? Side::left : Side::right;
    return 2 * driver.place.lateralPosition < leftEnd + rightEnd ? Side::left : Side::right;
}

bool Neighbour::IsNeighbourSteady() const {
    return std::abs(relLateralSpeed) < 0.2f && std::abs(relSpeed) < 0.2f;
}

void AIDriver::ScanTraffic() {
    traffic.neighbours.fill({});
    traffic.stackLeft = traffic.stackRight = 0;
    if (steward->rules.privateSession) return;

    const auto lookAt = [this](const Waypoint& waypoint, const Waypoint& next, float way) {
        const auto notice = [&](const AIDriver& other) { Notice(*this, other, waypoint, next, way); };
        ForOtherCarsAt(*this, waypoint, notice);
        if (const Waypoint* partner = MainPathPartnerOf(waypoint)) ForOtherCarsAt(*this, *partner, notice);
    };
    const auto lengthOf = [this](const Waypoint& from, const Waypoint& to) {
        return (LineOf(to, line.currentLine).point - LineOf(from, line.currentLine).point).Length();
    };
    const float range = std::max(20.0f, 3 * place.currentSpeed);
    const Waypoint *waypoint = route.Behind(), *next = route.Ahead();
    float way = -place.alongSegment;
    // The search goes once round the lap at most. For a car that has been flung far off the track, the
    // distance searched would never reach the range.
    size_t left = aiDatabase->waypoints.size();
    while (next && way < range && left-- > 0 && !traffic.neighbours.back().neighbourCar) {
        lookAt(*waypoint, *next, way);
        if (next == waypoint) break;
        way += std::max(lengthOf(*waypoint, *next), 0.1f);
        waypoint = std::exchange(next, NextWaypointOnRoute(route.routeId, *next));
    }
    if (const Waypoint* before = route.Behind()->prev)
        lookAt(*before, *route.Behind(), -lengthOf(*before, *route.Behind()) - place.alongSegment);
}

// The distances are those of the other car's nose and tail from this one's nose.
Relation AIDriver::ClassifyNeighbour(const AIDriver& other, float distance, float lateralGap,
                                     float predictedGap, float tailDistance) {
    if (distance > 0 && predictedGap <= 0)
        lateral.RaiseAvoidRate(Opposite(SideOf(lateralGap)),
                               std::max(0.0f, 4 - std::abs(lateralGap)) * distance * stepInterval);

    const float length = other.ownLength, width = (ownWidth + other.ownWidth) / 2,
                beside = std::abs(lateralGap);
    Relation relation;
    if (distance >= 0)
        relation = tailDistance >= 0 ? Relation::behind : Relation::nextToSub;
    else if (distance <= -length)
        relation = tailDistance > -length ? Relation::nextToSub : Relation::inFront;
    else if (tailDistance > distance)  // the other car has spun
        relation = beside < width ? Relation::collisionCourse : Relation::nextToSub;
    else
        relation =
            distance > -0.9f * length || beside > 0.8f * width ? Relation::nextToDom : Relation::inFront;

    if (relation == Relation::nextToSub || relation == Relation::nextToDom) {
        const auto stack = lateralGap > 0 ? &DriverTraffic::stackRight : &DriverTraffic::stackLeft;
        traffic.*stack =
            std::max(traffic.*stack, std::min(other.traffic.*stack + 1, DriverTraffic::neighbourCount));
    }
    return relation;
}

void AIDriver::UpdateTraffic() {
    if (driverClock > traffic.pushUntil) traffic.pushSide = 0;
    for (Neighbour& neighbour : traffic.neighbours) {
        const AIDriver* other = neighbour.neighbourCar ? neighbour.neighbourCar->aiDriver.get() : nullptr;
        if (other && other->route.IsOffMainPath() && (other->IsAtGarageSpot() || other->IsAtPitSpot()))
            neighbour = {};
    }
    if (lateral.lateralMin > lateral.lateralMax) {
        lateral.lateralMax = place.lineLateralPosition + 2;
        lateral.lateralMin = place.lineLateralPosition - 2;
    }
    traffic.brakingChain = 0;
    if (line.drivingLineCount >= 2) traffic.lastClearances = std::exchange(traffic.clearances, {});

    bool undisturbed = true;
    for (Neighbour& neighbour : traffic.neighbours) {
        const SpeedCaps ownCaps = caps;
        undisturbed &= DecideAroundCar(neighbour);
        if (slot->IsSafetyCar() && !QueuesForPits(*this, neighbour.neighbourCar)) caps = ownCaps;
    }
    if (driverClock > traffic.stalking.checkTime) traffic.stalking.stalkTarget = nullptr;
    if (undisturbed) Defend(*this);
}

void AIDriver::CollectObstacles(const Waypoint& waypoint, float scanTime, float reachableSpeed) {
    ForOtherCarsAt(*this, waypoint, [&](const AIDriver& other) {
        const float forward = other.place.forwardSpeedAlongPath;
        if (forward >= reachableSpeed || size_t(traffic.obstacleCount) == traffic.obstacles.size()) return;
        traffic.obstacles[size_t(traffic.obstacleCount++)] = {other.slot, std::max(0.0f, forward * scanTime),
                                                              other.place.currentSpeed, &waypoint};
    });
}

float AIDriver::AvoidObstacles(const Waypoint& waypoint, float reachableSpeed, float scanDistance) {
    float limit = FLT_MAX;
    size_t kept = 0;
    for (size_t i = 0; i < size_t(traffic.obstacleCount); ++i) {
        Obstacle obstacle = traffic.obstacles[i];
        if (obstacle.waypoint != &waypoint)
            obstacle.remainingDistance -= waypoint.segmentLength * (1 - obstacle.speed / reachableSpeed);
        if (obstacle.remainingDistance >= 0)
            traffic.obstacles[kept++] = obstacle;
        else if (obstacle.speed < reachableSpeed)
            limit = std::min(limit, SteerRound(*this, obstacle, scanDistance, limit));
    }
    traffic.obstacleCount = int(kept);
    return limit;
}

// Near an edge of the road a driver cannot give a car beside it the room that it would like to.
void AIDriver::UpdateEdgeSqueeze() {
    if (line.lineBlend > 0) {
        traffic.edgeSqueezeLeft = traffic.edgeSqueezeRight = 1;
        return;
    }
    const float half = (lateral.lateralRoomRight - lateral.lateralRoomLeft) / 2;
    const float position = lateral.lateralOffset + place.lineError;
    const auto update = [half](float& factor, float room) {
        const float now = half > std::max(room, 0.0f) ? std::max(room, 0.0f) / half : 1;
        factor = std::max(now, factor - 0.15f);
    };
    update(traffic.edgeSqueezeLeft, position - lateral.lateralRoomLeft);
    update(traffic.edgeSqueezeRight, lateral.lateralRoomRight - position);
}
