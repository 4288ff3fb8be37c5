// How an AI driver gets going again after a spin, or when it is stuck.
#include <algorithm>

#include "ai/driver/driving.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "vehicle/vehicle.h"

namespace {

constexpr float stuckCheckInterval = 4;  // s
constexpr float underWay = 10;           // m/s
constexpr float facingAngle = 0.5f;      // rad within which the car points where it should

void Stop(DriverControls& controls) { controls.throttleOut = 0, controls.brakeOut = 1; }

// Stops the car before it changes direction. One that others push along never comes to rest, so after a while
// it drives on all the same.
void ComeToRest(AIDriver& driver) {
    constexpr float longest = 5;  // s
    driver.recovery.recoveryMode = RecoveryMode::stopping;
    driver.recovery.recoveryGuardTime = driver.driverClock + longest;
}

bool HasSettled(const AIDriver& driver) {
    const auto& wheels = driver.GetVehicle().wheels;
    return driver.place.currentSpeed < 4 || (wheels[2].saturation > 0.9f && wheels[3].saturation > 0.9f);
}

float AngleToPath(const AIDriver& driver) {
    return AngleBetween(driver.place.heading, DirectionAt(*driver.route.Ahead()));
}

// Whether a car that reverses points the right way by now, and has the room to steer round any car that
// stands in front of it.
bool HasBackedOut(const AIDriver& driver) {
    const auto blocks = [&](const Neighbour& neighbour) {
        return neighbour.neighbourCar && neighbour.neighbourLineSpeed < 1 &&
               std::abs(neighbour.lateralGap) < driver.ownWidth && neighbour.neighbourDistance > -1 &&
               neighbour.neighbourDistance < driver.ownLength;
    };
    return AngleBetween(driver.route.Ahead()->position - driver.place.position, driver.place.heading) <
               facingAngle &&
           std::ranges::none_of(driver.traffic.neighbours, blocks);
}

void ChooseLine(AIDriver& driver) {
    const LineChoice& line = driver.line;
    const bool free = driver.driverClock > std::max(line.lineChoiceEarliest, line.lineChangeLockout) &&
                      !driver.traffic.stalking.stalkTarget;
    if (driver.GetState() == DriverState::racing && free)
        driver.ChangeDrivingLine(line.wantedLine, 0.005f, false);
    if (driver.GetState() == DriverState::readyForPitLane && line.drivingLineCount >= 2)
        driver.ChangeDrivingLine(driver.route.pitSide > 0 ? LineId::right : LineId::left, 0.005f, true, 5);
}

void WatchForSpin(AIDriver& driver) {
    DriverRecovery& recovery = driver.recovery;
    Vehicle& car = driver.GetVehicle();
    const bool sliding =
        driver.place.currentSpeed > 0.5f && AngleBetween(car.velocity, driver.place.heading) > 0.6f;
    recovery.spinCounter = sliding ? recovery.spinCounter + 5 : std::max(recovery.spinCounter - 1, 0);
    if (recovery.spinCounter <= 50) return;
    recovery.spinCounter = 0;
    if (car.gear >= 3) car.ShiftToGear(car.gear - 1);
    recovery.recoveryMode = RecoveryMode::settling;
}

bool IsTakenByAnother(const AIDriver& driver, const Vec3& place) {
    return std::ranges::any_of(field::Slots(), [&](const VehicleSlot& other) {
        return &other != driver.slot &&
               (other.aiDriver->place.position - place).Length() < driver.ownLength + 1;
    });
}

bool IsBeforeOwnStall(const AIDriver& driver) {
    return driver.route.IsApproachingPit() && driver.route.Ahead()->branchId == driver.route.pitPathId;
}

VehicleSlot::Place GetPlaceOnPath(const Waypoint& waypoint) {
    const Vec3 direction = DirectionAt(waypoint);
    return {waypoint.position, {0, std::atan2(-direction.x, -direction.z), 0}};
}

// Puts the driver's car at the place; false while another car is there.
bool PutAt(AIDriver& driver, const VehicleSlot::Place& place) {
    if (IsTakenByAnother(driver, place.position)) return false;
    driver.GetVehicle().StopMotion();
    driver.GetVehicle().SetReferencePose(place.angles, place.position, true);
    driver.lateral.lateralShift = 0;
    return true;
}

// Between busy stalls there is no room to turn. So the crews push the car into its own stall, or back into
// the lane.
bool PushByCrew(AIDriver& driver) {
    return driver.slot->pitState->inPitLane && driver.route.IsOffMainPath() &&
           PutAt(driver, IsBeforeOwnStall(driver) ? driver.slot->GetPitLocation()
                                                  : GetPlaceOnPath(*driver.route.Ahead()));
}

// Called when a check is due. True if the car is still where it was at the last check, or only grinds along a
// wall.
bool HasNotMoved(AIDriver& driver) {
    constexpr float least = 2;  // m
    DriverRecovery& recovery = driver.recovery;
    const Vec3 before = std::exchange(recovery.lastCheckPosition, driver.place.position);
    recovery.nextStuckCheck = driver.driverClock + stuckCheckInterval;
    return (driver.place.position - before).LengthSquared() < least * least;
}

// A caution lasts until the safety car has led its laps. So a safety car that is stuck is put back on its
// path, beyond any car that stands there.
void KeepSafetyCarGoing(AIDriver& driver) {
    constexpr int farthest = 10;  // waypoints
    if (driver.driverClock <= driver.recovery.nextStuckCheck || !HasNotMoved(driver)) return;
    const Waypoint* waypoint = driver.route.Ahead();
    for (int i = 0; i < farthest && waypoint && !PutAt(driver, GetPlaceOnPath(*waypoint)); ++i)
        waypoint = AIDriver::NextWaypointOnRoute(driver.route.routeId, *waypoint);
}

// Whether the car stands because it lets the traffic pass, or because another car is still in its stall.
bool IsWaiting(const AIDriver& driver) {
    return driver.recovery.waitingToRejoin ||
           (IsBeforeOwnStall(driver) && IsTakenByAnother(driver, driver.slot->GetPitLocation().position));
}

// Marshals take away only a car that stands still. One that shunts to and fro for ever would keep the race
// from ending, and so its driver gives up at last.
void TryToGetFree(AIDriver& driver) {
    constexpr int mostAttempts = 16, mostWithHope = 64;
    DriverRecovery& recovery = driver.recovery;
    const bool pushed = recovery.fruitlessAttempts > 0 && PushByCrew(driver);
    const bool backsOut = !pushed && recovery.recoveryMode != RecoveryMode::reversingOut;
    recovery.recoveryMode = backsOut ? RecoveryMode::reversingOut : RecoveryMode::driving;
    const int most = pushed || IsWaiting(driver) ? mostWithHope : mostAttempts;
    if (++recovery.fruitlessAttempts > most) driver.SetState(DriverState::gimpped);
}

// Takes the driver off the throttle while the car turns round: the road is too narrow to do that at speed.
void TurnRoundSlowly(AIDriver& driver) {
    constexpr float broadside = 1, walk = 4;  // rad, m/s
    if (driver.GetState() != DriverState::racing || driver.route.IsOffMainPath() ||
        AngleToPath(driver) < broadside || driver.GetVehicle().GetForwardSpeed() < walk)
        return;
    driver.controls.throttleOut = 0;
}

}  // namespace

void AIDriver::UpdateLineAndRecovery() {
    if (slot->IsSafetyCar()) return KeepSafetyCarGoing(*this);
    const bool fast =
        (driverClock - place.lastFastTime < 0.5f && place.rawSpeedRatio > 0.75f) || place.currentSpeed > 50;
    if (steward->caution.state != YellowState::pending) traffic.followTarget = nullptr;
    traffic.leftClear = driverClock > traffic.leftBusyUntil;
    traffic.rightClear = driverClock > traffic.rightBusyUntil;
    ChooseLine(*this);

    switch (recovery.recoveryMode) {
        case RecoveryMode::settling:
        case RecoveryMode::turningRound:
            RecoverFromSpin();
            break;
        case RecoveryMode::resuming:
            recovery.recovering = true;
            ResumeDriving();
            break;
        case RecoveryMode::stopping:
            controls = {};
            recovery.recovering = true;
            if (place.currentSpeed < 0.2f || driverClock > recovery.recoveryGuardTime) ResumeDriving();
            break;
        case RecoveryMode::driving:
            TurnRoundSlowly(*this);
            [[fallthrough]];
        case RecoveryMode::reversingOut:
            CheckStuck();
            break;
    }
    if (fast) recovery.recovering = false;
    if (place.currentSpeed > underWay) recovery.fruitlessAttempts = 0;
}

void AIDriver::ResumeDriving() {
    if (state == DriverState::gimpped) return;
    recovery.recoveryMode = RecoveryMode::driving;
    recovery.recoveryGuardTime = driverClock + 2;
}

void AIDriver::CheckStuck() {
    RecoveryMode& mode = recovery.recoveryMode;
    const bool checkDue = driverClock > recovery.nextStuckCheck;
    if (mode == RecoveryMode::driving)
        WatchForSpin(*this);
    else if (checkDue || HasBackedOut(*this))
        ComeToRest(*this);
    if (checkDue && HasNotMoved(*this) && driverClock > recovery.recoveryGuardTime) TryToGetFree(*this);
}

void AIDriver::RecoverFromSpin() {
    RecoveryMode& mode = recovery.recoveryMode;
    recovery.recovering = true;
    if (mode == RecoveryMode::settling) {
        Stop(controls);
        if (!HasSettled(*this)) return;
        constexpr float wrongWay = 1.5f;  // rad
        const bool backwards =
            AngleBetween(GetVehicle().velocity, place.heading) > wrongWay && AngleToPath(*this) > wrongWay;
        if (backwards) recovery.recoveryGuardTime = driverClock + 3;
        mode = backwards ? RecoveryMode::turningRound : RecoveryMode::resuming;
        return;
    }
    if (AngleToPath(*this) < facingAngle) mode = RecoveryMode::settling;
    if (driverClock > recovery.recoveryGuardTime || std::abs(place.lineError) < 1.5f || !place.onTrack) {
        Stop(controls);
        if (HasSettled(*this)) ComeToRest(*this);
    } else {
        controls.throttleOut = 1;
        controls.brakeOut = 0;
    }
}

// A car that stands across the road lets the others by before it moves.
void AIDriver::HoldOffTrack() {
    const Neighbour& nearest = traffic.neighbours.front();
    if (nearest.neighbourCar && nearest.relation == Relation::nextToDom) return;
    const Waypoint& ahead = *route.Ahead();
    recovery.waitingToRejoin = recovery.arrivalTime < 6 && place.speedRatio <= 0.4f &&
                               AngleToPath(*this) >= 0.78f &&
                               DistanceOffRoad(ahead, LateralPositionAt(ahead, place.position)) < 3;
    if (recovery.waitingToRejoin) Stop(controls);
    recovery.arrivalTime = FLT_MAX;
}
