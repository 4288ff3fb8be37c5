// What an AI driver does in each of its states, before it looks at the road and the traffic.
#include <algorithm>
#include <optional>

#include "ai/driver/driving.h"
#include "ai/path/aidatabase.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "racecontrol/field.h"
#include "racecontrol/pits/pitman.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"

namespace {

using enum DriverState;

constexpr float timeToPullAway = 4;  // s

float DistanceTo(const AIDriver& driver, const VehicleSlot::Place& place) {
    return (driver.place.position - place.position).Length();
}

void MoveTo(AIDriver& driver, const VehicleSlot::Place& place) {
    driver.ClearWaypointOccupancy();
    driver.GetVehicle().StopMotion();
    driver.GetVehicle().SetReferencePose(place.angles, place.position, true);
    driver.ClearPathHints();
    driver.UpdatePathPosition();
}

void MoveToGarage(AIDriver& driver, DriverState state) {
    MoveTo(driver, driver.slot->GetGarageLocation());
    driver.SetState(state);
}

// --- standing -------------------------------------------------------------------------------------

// Ends the session of a program that runs without a player, since nobody else would.
void EndUnattendedRun(const AIDriver& driver) {
    if (!playerFile->noPlayer || driver.slot != dynMan->GetSlot(0)) return;
    const bool over = game->GetSessionPhase() == SessionPhase::over;
    const bool done = driver.GetState() == waitingOnPitCrew ? over || !game->IsRaceSession()
                                                            : over && driver.GetState() == stopped;
    if (done) options->RealtimeExitRequest = RealtimeExit::leaveNow;
}

void WaitInFormationLap(AIDriver& driver) {
    VehicleSlot& slot = *driver.slot;
    if (driver.GetState() == stopped || driver.GetState() == waitingOnPitCrew) {
        driver.SetState(fileUp);
        SetFormationLine(driver);
    } else if (driver.GetState() == onGridAfterFormation && driver.driverClock > driver.start.gridCheckTime) {
        driver.start.gridCheckTime = driver.driverClock + 6;
        if (!slot.scoring->CheckStart(false, false)) MoveTo(driver, slot.GetGridLocation());
    }
}

// --- the pits -------------------------------------------------------------------------------------

void HeadForPits(AIDriver& driver) {
    DriverRoute& route = driver.route;
    const int branch = route.Ahead()->branchId;
    if (branch == Waypoint::mainPath) driver.SetRouteId(route.pitLaneId);
    if (branch == route.pitLaneId) driver.SetRouteId(route.pitPathId);
}

void GetReadyForPitLane(AIDriver& driver) {
    HeadForPits(driver);
    const bool onTrack = !driver.route.IsOffMainPath();
    if (onTrack) driver.aggressionMargin = 4;
    if (!driver.slot->IsSafetyCar()) return;
    driver.caps.softSpeedCap = onTrack ? GetSafetyCarPace() : 1.5f * steward->rules.formationSpeed;
}

void DrivePitLane(AIDriver& driver) {
    driver.SetPitLaneSpeed(AIDriver::sessionPitLimit);
    driver.caps.hardSpeedCap = steward->rules.pitSpeedLimit;
    if (driver.route.IsOffMainPath()) return;
    driver.SetRouteId(DriverRoute::mainPath);
    driver.SetState(driver.slot->scoring->phase == RacePhase::racing ? racing : restart);
}

// Whether the car is in the pits while their exit is closed, as it is until the field of a race has passed.
bool IsShutInPits(const AIDriver& driver) {
    const VehicleSlot& slot = *driver.slot;
    return game->IsRaceSession() && driver.IsDriving() && !slot.IsSafetyCar() && slot.pitState->inPitLane &&
           steward->GetClosedPitExit();
}

bool MustWaitAtPitExit(const AIDriver& driver) {
    constexpr float gap = 10, braking = 6;  // m before the light, m/s²
    const VehicleSlot& slot = *driver.slot;
    const float way = field::ShorterWay(steward->lights.pitExitDistance - slot.vehicle->GetTrackDistance());
    const float speed = driver.place.currentSpeed;
    return way > 0 && way < gap + speed * speed / (2 * braking);
}

// Whether a team-mate still stands in the stall that the two share: the driver stops behind that car.
bool MustWaitForStall(const AIDriver& driver) {
    constexpr float gap = 1.5f, braking = 6;  // m, m/s²
    constexpr float reach = 5;                // m from the stall within which the crew serves a car
    if (!driver.IsDriving() || !driver.route.IsApproachingPit()) return false;
    const Vec3 stall = driver.slot->GetPitLocation().position, way = stall - driver.place.position;
    // Whether the crew is serving the team-mate. The player of another instance does not report that he has
    // gone from his stall to the garage, so the place of his car counts too.
    const auto isServed = [&](const VehicleSlot& mate) {
        return mate.pitState->state == PitStatus::stopped &&
               (mate.vehicle->GetReferencePosition() - stall).Length() < reach;
    };
    const float speed = driver.place.currentSpeed;
    return Dot(way, driver.place.heading) > 0 &&
           way.Length() < driver.ownLength + gap + speed * speed / (2 * braking) &&
           std::ranges::any_of(field::Slots(), [&](const VehicleSlot& mate) {
               return &mate != driver.slot && mate.pit == driver.slot->pit &&
                      (isServed(mate) || (mate.aiDriver->IsAtPitSpot() && !mate.vehicle->IsInGarage()));
           });
}

void PullOutOfPitSpot(AIDriver& driver) {
    LateralControl& lateral = driver.lateral;
    const VehicleSlot::Place spot = driver.slot->GetPitLocation();
    lateral.lateralOverride =
        driver.route.pitSide > 0 ? -LateralControl::unbounded : LateralControl::unbounded;
    const bool turnedOut =
        AngleBetween(driver.place.heading, AxesFromOrientation(spot.angles).forward) > 0.37f;
    if (!turnedOut && (driver.place.position - spot.position).LengthSquared() <= 15) return;
    driver.controls.steerOut = lateral.lateralOffset = lateral.lateralOverride = lateral.lateralShift = 0;
    driver.SetState(merging);
}

void Merge(AIDriver& driver) {
    if (driver.slot->IsSafetyCar()) {
        driver.SetDrivingLine(aiDatabase->poleSide ? LineId::farInside : LineId::fastestCopy);
        driver.SetState(auxFormation);
    } else if (AngleBetween(driver.place.heading, DirectionAt(*driver.route.Ahead())) < 0.25f) {
        driver.SetState(pitLaneDriving);
    }
}

// A car that comes out of the pits slows down for the next gap in the traffic on the road. Where there is no
// gap, it had better be quick. On a road with several driving lines it takes the one beside the pits instead.
void MergeAfterPits(AIDriver& driver) {
    constexpr float apart = 1;  // s
    const auto& lookAhead = driver.route.lookAhead;
    if (!driver.route.IsOffMainPath() || driver.slot->pitState->inPitLane ||
        driver.line.drivingLineCount > 1 || steward->rules.privateSession)
        return;
    const auto end = std::ranges::find(lookAhead, Waypoint::mainPath, &Waypoint::branchId);
    if (end == lookAhead.end()) return;
    const auto wayOf = [&](const VehicleSlot& slot) {
        return field::ShorterWay((*end)->lapDistance - slot.vehicle->GetTrackDistance());
    };
    const float way = wayOf(*driver.slot), slowest = 0.6f * steward->rules.pitSpeedLimit;
    const float soonest = way / std::max(driver.place.currentSpeed, 1.0f);
    float time = soonest;  // s until the car is on the road
    const auto makesWait = [&](const VehicleSlot& other) {
        const float speed = other.aiDriver->place.currentSpeed;
        if (&other == driver.slot || other.aiDriver->route.IsOffMainPath() || speed < 1) return false;
        const float before = time - wayOf(other) / speed;
        if (before <= -apart || before >= 0.99f * apart || before >= time) return false;
        time += apart - before;
        return true;
    };
    while (way > time * slowest && std::ranges::any_of(field::Slots(), makesWait)) continue;
    if (time > soonest && way > time * slowest) driver.LowerSpeedCap(way / time, false);
}

void WaitToLeave(AIDriver& driver) {
    const bool race = game->IsRaceSession();
    driver.recovery.nextStuckCheck = driver.driverClock;
    if (driver.GetState() == tryingToLeavePit && !race) MoveToGarage(driver, tryingToLeaveGarage);
    if (driver.GetState() != tryingToLeavePit && driver.driverClock <= driver.pitWaitUntil) return;

    const bool over = game->GetSessionPhase() == SessionPhase::over;  // then the pit exit is closed
    if (!race && (over || size_t(driver.plan.nextStop) >= driver.plan.stops.size()))
        MoveToGarage(driver, stopped);
    if (driver.slot->scoring->finishStatus == retiredVehicle) driver.SetState(stopped);
    if (driver.GetState() > retired && pitMan->MayEnterPits(*driver.slot))
        driver.LeavePit();
    else
        driver.pitWaitUntil = driver.driverClock + (race ? 0 : 4);
}

bool HasLeftPitSide(const AIDriver& driver) {
    const float side = driver.route.pitSide, position = driver.place.lateralPosition;
    return side > 0 ? position > side + 2.5f : position < side - 2.5f;
}

}  // namespace

void AIDriver::SetStateForPhase() {
    switch (game->GetSessionPhase()) {
        case SessionPhase::pitsOpen:
        case SessionPhase::formationLap:
            if (steward->startType == StartType::rolling) SetState(formation);
            if (steward->startType == StartType::formationLap) HeadForGridPlace(*this);
            break;
        case SessionPhase::fullCourseYellow:
            SetState(yellowFileUp);
            break;
        case SessionPhase::before:
        case SessionPhase::gridWalk:
        case SessionPhase::countdown:
            SetState(stopped);
            break;
        default:
            SetState(racing);
            break;
    }
}

void AIDriver::HandlePreRaceState() {
    controls = {};
    recovery.lastCheckPosition = DriverRecovery().lastCheckPosition;  // standing here is not being stuck
    routine.lastControlMode = slot->GetControlMode();
    if (slot->IsSafetyCar() || !IsDriving()) return;
    if (state == retired) {
        if (!IsAtGarageSpot()) MoveToGarage(*this, retired);
        return;
    }
    if (slot->scoring->finishStatus == retiredVehicle) {
        ClearWaypointOccupancy();
        state = retired;
        return GetVehicle().StopMotion();
    }

    EndUnattendedRun(*this);
    if (state == waitingOnPitCrew && !slot->pitState->WantsStop()) SetState(racing);
    const int32_t phase = game->GetSessionPhase();
    if (phase != start.lastPhase) {
        // A caution may come before the driver has reacted to the green light.
        const bool go = phase == SessionPhase::green || (phase == SessionPhase::fullCourseYellow &&
                                                         start.lastPhase == SessionPhase::countdown);
        if (go && state != waitingOnPitCrew && !OnGreen(*this)) return;
        start.lastPhase = phase;
    }
    if (phase == SessionPhase::countdown) RevOnGrid(*this);
    if (phase == SessionPhase::formationLap) WaitInFormationLap(*this);
}

bool AIDriver::HandleRacingState() {
    const std::optional<Side> parkingSide =
        IsBrokenDown(*this) || state == gimpped ? ChooseSideToPark(*this) : std::nullopt;
    if (parkingSide) SetState(gimpped);
    caps.speedFloor = SpeedCaps::lowest;
    lateral.lateralOverride = 0;
    if (IsShutInPits(*this)) {
        recovery.nextStuckCheck = driverClock + timeToPullAway;  // the car may queue at the exit
        if (MustWaitAtPitExit(*this)) return false;
    }

    switch (state) {
        case racing:
            MergeAfterPits(*this);
            break;
        case gimpped:
            break;
        case auxFormation:
            caps.softSpeedCap = GetSafetyCarPace();
            break;
        case restart:
            lateral.lateralOffset = 0;
            traffic.leftBusyUntil = std::min(traffic.leftBusyUntil, driverClock + 1);
            traffic.rightBusyUntil = std::min(traffic.rightBusyUntil, driverClock + 1);
            break;
        case readyForPitLane:
            GetReadyForPitLane(*this);
            break;
        case pitLaneDriving:
            if (MustWaitForStall(*this)) {
                recovery.nextStuckCheck = driverClock + timeToPullAway;
                return false;
            }
            DrivePitLane(*this);
            break;
        case leavingPit:
            PullOutOfPitSpot(*this);
            break;
        case exitingGarage:
            lateral.lateralOffset = 0;
            if (DistanceTo(*this, slot->GetGarageLocation()) >= steward->rules.garageDepth)
                SetState(pitLaneDriving);
            break;
        case tryingToLeavePit:
        case tryingToLeaveGarage:
            if (IsDriving()) WaitToLeave(*this);
            return false;
        case yellowReadyForPitLane:
            HeadForPits(*this);
            HeadForPitsUnderYellow(*this);
            break;
        case yellowLeavingPit:
            if (HasLeftPitSide(*this)) SetState(yellowFileUp);
            break;
        case merging:
            Merge(*this);
            break;
        case fileUp:
            SetFormationLine(*this);
            if (steward->startType == StartType::rolling) SetState(formation);
            if (steward->startType == StartType::formationLap) SetState(formationWithStop);
            break;
        case yellowFileUp:
            FileUpUnderYellow(*this);
            break;
        case yellowGainPosition:
            GainPositionUnderYellow(*this);
            break;
        default:
            DriveInFormation(*this);
            break;
    }
    UpdateSteeringTargets();
    if (parkingSide) AimOffRoad(*this, *parkingSide);
    return true;
}

void AIDriver::LeavePit() {
    Expect(HoldsSteps());
    lateral.lateralOverride = 0;
    ClearWaypointOccupancy();
    ClearPathHints();
    SetRouteId(DriverRoute::mainPath);
    route.inPitLane = true;
    UpdatePathPosition();
    recovery = {};
    speed.atSpot = true;
    GetVehicle().StartEngine(true);
    if (slot->IsSafetyCar()) {
        lateral.lateralOffset = 0;
        return SetState(auxFormation);
    }
    controls.steerOut = route.pitSide > 0 ? -1 : 1;
    const bool fromSpot =
        steward->caution.state >= YellowState::caution ||
        DistanceTo(*this, slot->GetPitLocation()) < DistanceTo(*this, slot->GetGarageLocation());
    SetState(fromSpot ? leavingPit : exitingGarage);
}
