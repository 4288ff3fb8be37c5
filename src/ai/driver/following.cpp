// Behind a car that it cannot pass yet: an AI driver keeps its distance, drafts, and takes the other's line.
#include <algorithm>
#include <numeric>
#include <optional>

#include "ai/driver/driving.h"
#include "ai/driver/encounter.h"
#include "ai/path/aidatabase.h"
#include "foundation/random.h"
#include "vehicle/vehicle.h"

namespace {

constexpr float stalkingRange = 20;  // m

// The time in s until a gap of `gap` m to the car ahead is closed. It shrinks by `closing` m/s, but ever more
// slowly while that car accelerates. None if it is never closed.
std::optional<float> TimeToClose(float gap, float closing, float acceleration) {
    const float discriminant = closing * closing - 2 * acceleration * gap;
    if (discriminant <= 0) return std::nullopt;
    return 2 * gap / (closing + std::sqrt(discriminant));
}

// The speed from which the driver can still slow to the other car's before the spare metres are used up.
float CapForClosingIn(const AIDriver& driver, const Neighbour& neighbour, float spare) {
    const std::optional<float> time = TimeToClose(spare, -neighbour.relSpeed, neighbour.neighbourAccel);
    if (!time) return 9999;
    const float speed = driver.place.currentSpeed, slowest = 0.9f * driver.estimates.minCornerSpeed;
    float remaining = *time, slowedTo = speed;
    const Waypoint* waypoint = driver.route.Ahead();
    for (int i = 0; i < 30 && waypoint && remaining > 0 && slowedTo > std::max(slowest, 1.0f); ++i) {
        const float segmentTime = std::min(waypoint->segmentLength / slowedTo, remaining + 0.1f);
        slowedTo -= std::max(0.0f, driver.speed.initialDecel) * segmentTime;
        if (waypoint->lastCarSlot == driver.slot->index && waypoint->lastCarSpeed > 0)
            slowedTo = std::min(slowedTo, waypoint->lastCarSpeed);
        remaining -= segmentTime;
        waypoint = AIDriver::NextWaypointOnRoute(driver.route.routeId, *waypoint);
    }
    const float theirs = neighbour.neighbourLineSpeed + neighbour.neighbourAccel * std::min(*time, 0.7f);
    return theirs + (speed - slowedTo) + speed * std::max(remaining, -0.1f) - 1;
}

// The longer the driver is held up behind the other car, the more speed it counts as in hand. With enough of
// that it dares to pull out.
void Draft(AIDriver& driver, const Neighbour& neighbour, OpponentRecord& record) {
    const float now = driver.driverClock, margin = driver.speed.trackSpeedMargin,
                deceleration = driver.speed.initialDecel;
    if (now > record.draftTime) {
        record.draftStart = now;
        record.draftValue = 0.2f * deceleration;
    } else {
        record.draftValue += 0.01f * deceleration;
    }
    record.draftValue = std::min(record.draftValue, margin);
    record.draftTime = now + 0.5f;
    record.peakDraftValue = std::max(record.peakDraftValue, record.draftValue);

    const auto isJustAhead = [&](const Neighbour& third) {
        const float beyond = third.neighbourDistance - neighbour.neighbourDistance;
        return third.neighbourCar && beyond > 0 && beyond < 10;
    };
    if (margin > 15 && record.draftValue > 3 && now > record.draftStart + 2 &&
        std::ranges::none_of(driver.traffic.neighbours, isJustAhead))
        record.pullOutTime = now + 1;
}

// A person does not keep to a driving line. So the driver follows the person's car where it really goes.
bool FollowPerson(AIDriver& driver, const Neighbour& neighbour) {
    Stalking& stalking = driver.traffic.stalking;
    stalking.lateralRing[stalking.ringIndex++ % stalking.lateralRing.size()] = neighbour.neighbourOffset;
    const float mean = std::reduce(stalking.lateralRing.begin(), stalking.lateralRing.end()) /
                       float(stalking.lateralRing.size());
    if (mean == 0) return true;
    const bool moved = (mean > 0 ? driver.lateral.NarrowLowerBound(mean)
                                 : driver.lateral.NarrowUpperBound(mean)) != BoundChange::none;
    driver.traffic.pushSide = moved ? int(SignOf(SideOf(mean))) : 0;
    return moved;
}

}  // namespace

// `margin` is the least gap in m; `scale` says how much a neighbour that is off to one side may be ignored.
void AIDriver::LimitSpeedBehind(const Neighbour& neighbour, float margin, float scale, bool hard) {
    const DriverTraffic& theirs = neighbour.neighbourCar->aiDriver->traffic;
    OpponentRecord& record = traffic.opponents[size_t(neighbour.neighbourCar->index)];
    const float own = place.currentSpeed, distance = neighbour.neighbourDistance,
                beside = std::abs(neighbour.lateralGap);
    if (neighbour.relSpeed > 0) {
        if (distance < margin)
            LowerSpeedCap(own + neighbour.relSpeed - (margin - distance) +
                              std::max(0.0f, beside - 1) * 0.6667f * scale * 10,
                          hard);
        return;
    }

    const int chain = std::min(theirs.brakingChain + 1, VehicleSlot::fieldCount);
    const float brakingGap = (1 - talent.aggression / 2) *
                             std::min(3.0f, -neighbour.relSpeed / std::max(speed.initialDecel, 0.1f)) * 25;
    const float urgency = own > std::max(distance, 1.0f) ? (1 - distance / own) * float(chain) : 1;
    const float spare = distance - (brakingGap * urgency + margin);
    float cap = spare < 0 ? own + spare : CapForClosingIn(*this, neighbour, spare);
    if (cap < own) traffic.brakingChain = std::max(traffic.brakingChain, chain);

    const bool noWayPast = (IsOrderFrozen() && neighbour.neighbourLineSpeed > 10) || theirs.stackLeft > 0 ||
                           theirs.stackRight > 0;
    if (!noWayPast) cap += std::max(0.0f, beside - 1.25f) / 3 * scale * 5;
    LowerSpeedCap(cap, hard);
    if (cap < own + talent.aggression) Draft(*this, neighbour, record);
}

bool AIDriver::TryLineChangeAround(const Neighbour& neighbour) {
    const AIDriver& other = *neighbour.neighbourCar->aiDriver;
    int wanted = other.FindClosestLine(false);
    if (wanted == line.currentLine)
        return !other.slot->IsPlayer() || other.IsDriving() || FollowPerson(*this, neighbour);

    const bool eitherWay = wanted == LineId::first;
    const Clearances &seen = traffic.clearances, &last = traffic.lastClearances;
    if ((wanted < line.currentLine || eitherWay) && (seen.aheadLeft < 0.1f || last.behindLeft < 3))
        return false;
    if ((wanted > line.currentLine || eitherWay) && (seen.aheadRight < 0.1f || last.behindRight < 3))
        return false;
    // The outermost line is reached and left by way of the line beside it.
    if (wanted == LineId::outside ? line.currentLine != LineId::right
                                  : wanted == LineId::left && line.currentLine == LineId::outside)
        wanted = LineId::right;

    float& delay = traffic.stalking.lineChangeDelay;
    if (delay < 0)
        delay = 0.5f + NextRandomUnit();
    else if ((delay -= stepInterval) < 0)
        ChangeDrivingLine(wanted, 0.005f, true, 5);
    return true;
}

void Encounter::Follow() {
    if (driver.GetState() == DriverState::pitLaneDriving && driver.route.IsOffMainPath())
        return FollowInPitLane();
    const float slowest = driver.estimates.minCornerSpeed;
    const float margin =
        driver.aggressionMargin *
        std::clamp((driver.place.currentSpeed - 0.5f * slowest) / std::max(1.0f, 1.5f * slowest), 0.0f, 1.0f);
    if (lines < 2) return driver.LimitSpeedBehind(neighbour, margin, 1, true);
    FollowSoftly(margin);
    Stalk();
}

void Encounter::FollowInPitLane() {
    if (MustHoldStation())
        driver.LimitSpeedBehind(neighbour, 2, other.lateral.lateralOverride != 0 ? 2 : 0, false);
    if (std::abs(neighbour.lateralGap) >= 1.5f) return;
    record.decisionHoldTime = -1;
    driver.LowerSpeedCap(neighbour.neighbourDistance - 7 + neighbour.neighbourLineSpeed, false);
}

void Encounter::FollowSoftly(float margin) {
    const float speed = driver.place.currentSpeed;
    const int chain = other.traffic.brakingChain;
    const float wantedGap = ((1.05f - driver.talent.aggression) * float(chain) + 1) * driver.ownLength +
                            (record.closeFollower ? -0.15f : margin);
    const float spare = neighbour.neighbourDistance - wantedGap;
    const float inLine =
        speed + neighbour.relSpeed +
        (spare > 0 ? 0.25f * spare + std::max(0.0f, neighbour.neighbourAccel) : 0.5f * spare);
    // Lines cross before a bend: a car that is still beside the driver's way may be in it a second later.
    const float beside = neighbour.lateralGap, besideSoon = beside + neighbour.relLateralSpeed;
    const float clear = beside * besideSoon > 0 ? std::min(std::abs(beside), std::abs(besideSoon)) : 0;
    float cap = std::lerp(inLine, speed + 10, std::clamp((clear - 1.5f) * 2 / 3, 0.0f, 1.0f));
    // On an oval nobody brakes in the draft: the driver only lifts, unless the car ahead is in trouble or
    // would be touched within a second.
    constexpr float inTrouble = 3;  // m/s slower
    if (!driver.route.IsOffMainPath() && driver.GetState() == DriverState::racing &&
        neighbour.relSpeed > -std::min(inTrouble, neighbour.neighbourDistance))
        cap = std::max(
            cap, speed - 2 * AIDriver::stepInterval * std::max(0.05f, driver.GetVehicle().GetWindDrag()));
    if (driver.GetState() == DriverState::readyForPitLane && speed > cap)
        traffic.brakingChain = std::max(traffic.brakingChain, std::min(chain + 1, VehicleSlot::fieldCount));
    driver.LowerSpeedCap(cap, false);
    const bool heldUp = cap - speed < 0.5f * std::max(0.1f, driver.speed.availableAccel);
    record.heldUpFor =
        std::max(0.0f, record.heldUpFor + (heldUp ? AIDriver::stepInterval : -AIDriver::stepInterval));
}

void Encounter::Stalk() {
    Stalking& stalking = traffic.stalking;
    const float distance = neighbour.neighbourDistance;
    const auto appeal = [](float speed, float gap) { return 1.5f * speed - std::max(0.0f, gap); };
    const OpponentRecord* target = stalking.stalkTarget;
    const bool better =
        target && now > stalking.dropTime && distance < stalkingRange &&
        appeal(neighbour.neighbourLineSpeed, distance) >
            appeal(target->lastLineSpeed, target->lastDistance) + aiDatabase->AIDraftStickiness;
    if (better && target != &record) {
        stalking.stalkTarget = nullptr;
        stalking.dropTime = now + 2.5f;
    }
    if (driver.GetState() != DriverState::racing || now <= stalking.nextTime) return;

    if (!stalking.stalkTarget && distance < stalkingRange) {
        // Behind a better car to draft than the present one, the driver changes line without the usual delay.
        const float delay = better ? std::exchange(stalking.lineChangeDelay, AIDriver::stepInterval / 2) : 0;
        if (driver.TryLineChangeAround(neighbour)) BeginStalking();
        if (better) stalking.lineChangeDelay = delay;
    } else if (stalking.stalkTarget == &record && distance < 25) {
        if (ShouldPullOut()) {
            if (driver.ChangeDrivingLine(ChoosePullOutLine(), 0.0075f, false, 20))
                stalking.nextTime = now + 10;
        } else if (!driver.TryLineChangeAround(neighbour)) {
            stalking.stalkTarget = nullptr;
        }
    } else {
        return;
    }
    stalking.checkTime = now + 0.5f;
}

void Encounter::BeginStalking() {
    traffic.stalking.stalkTarget = &record;
    traffic.stalking.lateralRing.fill(neighbour.neighbourOffset);
    record.heldUpFor = 0;
    record.closeFollower = RunTimeRandom() % 100 == 0;
}

// The driver pulls out from behind a car that is going to the pits, from behind a slower one that has held it
// up for long, and from behind a much slower one when a third car pushes from behind.
bool Encounter::ShouldPullOut() const {
    constexpr float patience = 3;  // s
    const auto pushes = [](const Neighbour& third) {
        return third.neighbourCar && third.neighbourDistance < -5 && std::abs(third.lateralGap) < 2;
    };
    if (other.GetState() == DriverState::readyForPitLane) return true;
    if (neighbour.neighbourDistance > 15) return false;
    return (record.heldUpFor > patience && other.pace.speedScale < driver.pace.speedScale) ||
           (other.pace.speedScale < 0.94f * driver.pace.speedScale &&
            std::ranges::any_of(traffic.neighbours, pushes));
}

int Encounter::ChoosePullOutLine() const {
    const int taken = other.FindClosestLine(false), last = LineId::first + driver.line.drivingLineCount;
    if (taken == last) return taken - 1;
    if (taken == LineId::first && traffic.leftClear) return LineId::left;
    if (taken > LineId::left && taken < last && (traffic.leftClear || traffic.rightClear))
        return taken + (traffic.leftClear ? -1 : 1);
    return LineId::right;
}
