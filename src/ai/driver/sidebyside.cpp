// Two cars side by side: who gives room, and how much.
#include "ai/driver/encounter.h"

#include <algorithm>

#include "ai/driver/driving.h"
#include "racecontrol/pits/vehiclepitstate.h"

namespace {

// A pit lane has just one driving line, and at a crawl a change of line would lead into the car alongside,
// not away from it. The safety car's line is race control's choice: it only moves aside.
int CountUsableLines(const AIDriver& driver) {
    constexpr float crawling = 12;  // m/s
    return driver.route.IsOffMainPath() || driver.slot->IsSafetyCar() || driver.place.currentSpeed < crawling
               ? 1
               : driver.line.drivingLineCount;
}

}  // namespace

Encounter::Encounter(AIDriver& who, Neighbour& with)
    : driver(who),
      other(*with.neighbourCar->aiDriver),
      neighbour(with),
      record(who.traffic.opponents[size_t(with.neighbourCar->index)]),
      traffic(who.traffic),
      now(who.driverClock),
      width((who.ownWidth + other.ownWidth) / 2),
      clearance(
          std::max(width, 1.5f * width + 1 - who.talent.aggression -
                              10 * std::abs(LineOf(*with.foundAt, who.line.currentLine).turnCurvature))),
      lines(CountUsableLines(who)) {}

bool AIDriver::DecideAroundCar(Neighbour& neighbour) {
    return !neighbour.neighbourCar || Encounter(*this, neighbour).Decide();
}

bool Encounter::Decide() {
    const Relation relation = neighbour.relation;
    const bool multiLine = driver.line.drivingLineCount >= 2;
    const bool pitting = other.GetState() == DriverState::readyForPitLane;
    if (!std::exchange(record.wasReadyForPitLane, pitting) && pitting && multiLine &&
        driver.GetState() != DriverState::readyForPitLane) {
        // Makes way for a car that is about to turn off into the pits.
        driver.line.wantedLine = other.route.pitSide > 0 ? LineId::left : LineId::right;
        driver.line.nextLineChoice = now + 90;
    }

    const float endGap = relation == Relation::inFront ? -neighbour.neighbourDistance - driver.ownLength
                                                       : neighbour.neighbourDistance;
    record.alongside = neighbour.IsAlongside() || (record.alongside && endGap <= driver.aggressionMargin);
    const float beside = std::abs(neighbour.lateralGap);
    if (record.alongside && beside > 0.25f * width && beside < 2.75f * width)
        MarkBusySide(SideOf(neighbour.lateralGap));
    if (multiLine) NoteClearance();
    // Of two drivers side by side only one holds station, or both would slow down for each other.
    const DriverTraffic& theirs = other.traffic;
    const bool isFollowed = theirs.followTarget == &theirs.opponents[size_t(driver.slot->index)];
    if (IsOrderFrozen() && !traffic.followTarget && !isFollowed &&
        (relation == Relation::nextToSub || relation == Relation::behind))
        traffic.followTarget = &record;

    bool undisturbed = false;
    if (neighbour.IsAlongside() && IsOnWayIntoPits()) {
        constexpr float slower = 4;  // m/s
        driver.LowerSpeedCap(other.place.currentSpeed - slower, true);
    }
    switch (relation) {
        case Relation::nextToDom:
            StayAhead();
            break;
        case Relation::nextToSub:
            StayAlongside();
            break;
        case Relation::behind:
            undisturbed = Chase();
            break;
        case Relation::collisionCourse: {
            const Side away = Opposite(SideOf(neighbour.lateralGap));
            driver.LimitSpeedBehind(neighbour, 2, 0, true);
            BoundShift(away, neighbour.neighbourOffset + SignOf(away) * clearance,
                       LateralControl::fastestAvoidRate);
            break;
        }
        case Relation::inFront:
            record.passDecision = PassDecision::ignore;
            if (traffic.stalking.stalkTarget == &record) traffic.stalking.stalkTarget = nullptr;
            undisturbed = true;
            break;
    }
    record.lastLineSpeed = neighbour.neighbourLineSpeed;
    record.lastDistance = neighbour.neighbourDistance;
    return undisturbed;
}

// Marks a side as taken. It stays so the longer, the more cars run there beyond the neighbour.
void Encounter::MarkBusySide(Side side) {
    const auto until = side == Side::left ? &DriverTraffic::leftBusyUntil : &DriverTraffic::rightBusyUntil;
    const float longest = now + DriverTraffic::neighbourCount;
    traffic.*until = std::max(traffic.*until, std::min(std::max(now, other.traffic.*until) + 1, longest));
}

void Encounter::NoteClearance() {
    const float beside = std::abs(neighbour.lateralGap), distance = neighbour.neighbourDistance;
    if (beside <= std::max(0.5f, 0.75f * width) || beside >= 3.5f * width) return;
    const bool ahead = neighbour.relation == Relation::behind || neighbour.relation == Relation::nextToSub;
    const float left = ahead ? distance + std::min(0.0f, neighbour.relSpeed)
                             : -distance - driver.ownLength - std::max(0.0f, neighbour.relSpeed);
    Clearances& all = traffic.clearances;
    float& quadrant = neighbour.lateralGap > 0 ? (ahead ? all.aheadRight : all.behindRight)
                                               : (ahead ? all.aheadLeft : all.behindLeft);
    quadrant = std::min(quadrant, std::max(0.0f, left));
}

// Keeps the driver's aim on the side `towards` of the limit, and lets it move there by `rate` m a step.
void Encounter::BoundShift(Side towards, float limit, float rate) {
    LateralControl& lateral = driver.lateral;
    if (towards == Side::left)
        lateral.NarrowUpperBound(limit);
    else
        lateral.NarrowLowerBound(limit);
    lateral.RaiseAvoidRate(towards, rate);
}

// The share of the usual room that the driver gives to a car beside it. Near the road's edge it gives less,
// though not so much less to a person, who cannot be relied on to make room in turn.
float Encounter::GetSqueeze(Side side) const {
    const float factor = side == Side::left ? traffic.edgeSqueezeLeft : traffic.edgeSqueezeRight;
    return other.IsDriving() ? factor : neighbour.relation == Relation::nextToDom ? (factor + 1) / 2 : 1;
}

// The driving line next to the other car's on that side.
std::optional<int> Encounter::FindLineBeside(Side side) const {
    const int taken = other.FindClosestLine(false), last = LineId::first + driver.line.drivingLineCount;
    if (taken == LineId::first) return side == Side::left ? LineId::left : LineId::right;
    if (side == Side::left ? taken >= LineId::right : taken < last)
        return side == Side::left ? taken - 1 : std::max<int>(taken + 1, LineId::right);
    return std::nullopt;
}

bool Encounter::TakeLineBeside(Side side, bool force, float rate, float minTime) {
    const std::optional<int> line = FindLineBeside(side);
    return line && driver.ChangeDrivingLine(*line, rate, force, minTime);
}

void Encounter::KeepClear() {
    const LateralControl& lateral = driver.lateral;
    const Side side = SideOf(neighbour.lateralGap), away = Opposite(side);
    const float sign = SignOf(side);
    BoundShift(away, neighbour.neighbourOffset, 0);
    MarkBusySide(side);

    // A driver between two cars has no line to go to.
    const int cars = away == Side::left ? traffic.stackLeft : traffic.stackRight;
    if (lines == 2 && cars == 0)
        driver.ChangeDrivingLine(away == Side::left ? LineId::left : LineId::right, 0.005f, true, 5);
    if (lines > 2) {
        if (!TakeLineBeside(away, false, 0.0075f, 20) && neighbour.relation == Relation::nextToSub)
            driver.LimitSpeedBehind(neighbour, 2, 0, true);
    } else {
        // With two lines each car takes its own, but getting there takes seconds. Meanwhile some elbow room
        // has to do.
        constexpr float elbowRoom = 0.5f;  // m
        const float apart = lines == 2 ? std::min(clearance, width + elbowRoom) : clearance;
        const bool right = side == Side::right;
        const float theirLanes = 1.5f * width * float(right ? traffic.stackRight : traffic.stackLeft);
        const float rate = (right ? lateral.baseAvoidRateLeft : lateral.baseAvoidRateRight) +
                           std::max(0.0f, -sign * neighbour.neighbourLateralSpeed) * AIDriver::stepInterval;
        const float byCar = sign * neighbour.neighbourOffset - apart * GetSqueeze(away);
        const float byEdge = sign * (right ? lateral.edgeLimitRight : lateral.edgeLimitLeft) -
                             driver.ownWidth / 2 - theirLanes;
        BoundShift(away, sign * std::min(byCar, byEdge), rate);
    }
    if (IsOtherOffRoad())
        driver.LowerSpeedCap(1.25f * std::abs(neighbour.lateralGap) + other.place.currentSpeed + 10, false);
}

bool Encounter::IsOtherOffRoad() const {
    return IsOutsideWidth(*neighbour.foundAt, LateralPositionAt(*neighbour.foundAt, other.place.position));
}

// Whether the other car, which stays on the road, runs on the side where the driver is about to turn off into
// the pits. Neither would make room, and the driver would be led past the entry: it has to drop behind.
bool Encounter::IsOnWayIntoPits() const {
    const DriverRoute& route = driver.route;
    if (route.routeId == DriverRoute::mainPath || other.route.routeId != DriverRoute::mainPath ||
        driver.slot->pitState->inPitLane || other.route.IsOffMainPath())
        return false;
    float entry = 0;  // m right of the road's middle
    for (const Waypoint* waypoint : route.lookAhead)
        if (waypoint && waypoint->branchId == DriverRoute::pitLane && waypoint->branch)
            entry = LateralPositionAt(*waypoint->branch, waypoint->position);
    return entry * neighbour.lateralGap > 0;
}

void Encounter::StayAhead() {
    KeepClear();
    if (traffic.followTarget == &record && !driver.route.IsApproachingPit())
        driver.LimitSpeedBehind(neighbour, 2, other.lateral.lateralOverride != 0 ? 2 : 0, false);
}

void Encounter::StayAlongside() {
    KeepClear();
    const LateralControl& lateral = driver.lateral;
    const float theirs = neighbour.neighbourOffset + lateral.lateralOffset;
    const bool againstWall = neighbour.lateralGap > 0 ? theirs - clearance < lateral.outerLimitLeft
                                                      : theirs + clearance > lateral.outerLimitRight;
    if (againstWall) driver.LowerSpeedCap(other.place.currentSpeed - 0.2f, false);
    if (MustHoldStation()) HoldStation();
}

bool Encounter::MustHoldStation() const {
    return traffic.followTarget == &record || driver.route.IsApproachingPit();
}

// Keeps the driver behind the other car, the more strictly the more the two would overlap.
void Encounter::HoldStation() {
    const float free = std::abs(0.2f * neighbour.neighbourOffset + neighbour.lateralGap) - driver.ownWidth;
    if (free < 1) driver.LimitSpeedBehind(neighbour, 2, std::max(free, 0.0f) + 1, true);
}
