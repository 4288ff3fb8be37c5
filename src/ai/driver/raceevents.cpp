// How an AI driver answers the lines that it crosses and the word from race control.
#include "ai/driver/driving.h"
#include "ai/path/aidatabase.h"
#include "foundation/random.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "racecontrol/pits/pitman.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/safetycar.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"

namespace {

using enum DriverState;

bool IsInOwnPitLane(const DriverRoute& route) {
    return !route.Ahead() || route.Ahead()->branchId == route.pitLaneId;
}

bool IsWaitingInPits(DriverState state) { return state == tryingToLeavePit || state == tryingToLeaveGarage; }

// Flags do not call a car out of its pit stop or back into the race.
bool HeedsFlags(DriverState state) {
    const bool inPits = state >= pitLaneDriving && state <= tryingToLeaveGarage;
    return !inPits && state != merging && state != waitingOnPitCrew && state != retired && state != gimpped;
}

void OnFinishLine(AIDriver& driver) {
    if (std::exchange(driver.start.beforeFirstLine, false))
        driver.start.startDelayDistance = 2 * aiDatabase->StartingStretch * NextRandomUnit();
    driver.routine.nextLapBookkeeping = driver.driverClock + 2;
    if (driver.GetState() == restart) driver.SetState(racing);
    if (driver.GetState() == formationWithStop) HeadForGridPlace(driver);
}

void OnPitEntry(AIDriver& driver) {
    DriverRoute& route = driver.route;
    VehicleSlot& slot = *driver.slot;
    const bool expected = driver.GetState() == readyForPitLane || driver.GetState() == yellowReadyForPitLane;
    if (!expected || !IsInOwnPitLane(route)) return;

    if (slot.IsPlayer() && !route.inPitLane)
        if (Waypoint* nearest = aiDatabase->ScanNearestWaypoint(driver.place.position, route.pitLaneId))
            route.lookAhead[1] = route.lookAhead[2] = nearest;
    route.inPitLane = true;
    if (driver.line.drivingLineCount > 1 && route.Ahead())
        driver.ChangeDrivingLine(aiDatabase->pitlanepaths[0], 0.02f, true);
    route.branchAhead = route.pitLaneId;
    driver.SetRouteId(route.pitPathId);
    driver.SetPitLaneSpeed(AIDriver::sessionPitLimit);
    driver.SetState(pitLaneDriving);
    if (slot.IsSafetyCar()) {
        safetyCar.StopWaitingForLeader();
        driver.line.currentLine = LineId::fastestCopy;
    } else {
        pitMan->SetHeadingIntoPits(slot, true);
    }
}

void OnPitExit(AIDriver& driver) {
    DriverRoute& route = driver.route;
    const DriverState state = driver.GetState();
    // A car that is carried back to its garage crosses the pit exit's line too, but does not leave the pits.
    if (state <= retired || IsWaitingInPits(state) || !IsInOwnPitLane(route)) return;

    // A safety car keeps its state. If it is to lead for a single lap, its state already tells it to come in
    // again.
    const bool keepsStation = state == formation || state == fileUp || driver.slot->IsSafetyCar();
    if (!keepsStation) {
        if (driver.line.drivingLineCount > 1 && route.Ahead())
            driver.ChangeDrivingLine(route.pitSide > 0 ? LineId::right : LineId::left, 0.005f, true);
        driver.SetState(steward->caution.state > YellowState::pending ? yellowFileUp : racing);
    }
    driver.SetRouteId(DriverRoute::mainPath);
    driver.SetPitLaneSpeed(SpeedCaps::noSoftCap);
    pitMan->SetHeadingIntoPits(*driver.slot, false);
    driver.lateral.lateralOverride = 0;
    route.inPitLane = false;
}

void OnPitStopDone(AIDriver& driver) {
    VehicleSlot& slot = *driver.slot;
    driver.SetPitLaneSpeed(AIDriver::sessionPitLimit);
    driver.route.branchAhead = driver.route.pitLaneId;
    if (!slot.scoring->IsRunning()) {
        slot.Restart(false, false);
        slot.pitState->SetInGarage();
    } else if (driver.GetState() != retired) {
        driver.ClearPathHints();
        driver.UpdatePathPosition();
        driver.SetState(tryingToLeavePit);
    }
}

void GoGreen(AIDriver& driver) {
    const DriverState state = driver.GetState();
    if (state == yellowFileUp) {
        driver.SetState(racing);
        driver.SetPitLaneSpeed(SpeedCaps::noSoftCap);
    } else if (state == yellowReadyForPitLane) {
        driver.SetState(readyForPitLane);
    } else if (HeedsFlags(state) && state != stopped && state != racing && state != readyForPitLane) {
        driver.SetState(restart);
    }
    driver.caps.softSpeedCap = SpeedCaps::noSoftCap;
    if (driver.route.branchAhead == DriverRoute::mainPath) driver.SetPitLaneSpeed(SpeedCaps::noSoftCap);
}

void TakeCaution(AIDriver& driver) {
    const DriverState state = driver.GetState();
    if (state == readyForPitLane || state == yellowReadyForPitLane)
        driver.SetState(yellowReadyForPitLane);
    else if (HeedsFlags(state))
        driver.SetState(yellowFileUp);
    driver.caps.softSpeedCap = steward->rules.formationSpeed;
    driver.caps.followSpeed = 2 * steward->rules.formationSpeed;  // high at first, since it rises only slowly
}

void OnRacePhaseChanged(AIDriver& driver) {
    const VehicleScoring& scoring = *driver.slot->scoring;
    const int32_t phase = game->GetSessionPhase();
    const bool waitsForLeader =
        steward->caution.state == YellowState::greenPending && &steward->GetLeader() != driver.slot;
    if (scoring.phase == RacePhase::started) {
        driver.caps.softSpeedCap = SpeedCaps::noSoftCap;
        driver.SetPitLaneSpeed(SpeedCaps::noSoftCap);
    } else if (phase == SessionPhase::green && !waitsForLeader) {
        GoGreen(driver);
        driver.start.lastPhase = phase;
    } else if (scoring.IsFollowingSafetyCar()) {
        TakeCaution(driver);
        driver.start.lastPhase = phase;
    }
}

}  // namespace

void HeadForGridPlace(AIDriver& driver) {
    const int32_t place = std::max(driver.slot->gridNumber - 1, 0);
    driver.SetRouteId(aiDatabase->GetGridBranch(place));
    driver.route.gridPathWaypoint = aiDatabase->FindBranchEnd(driver.route.routeId);
    driver.SetState(lookingForGrid);
}

void AIDriver::OnRaceEvent(RaceEvent event) {
    Expect(HoldsSteps());
    switch (event) {
        case RaceEvent::sessionStart:
            if (slot->scoring->finishStatus == retiredVehicle) SetState(stopped);
            break;
        case RaceEvent::finishLine:
            OnFinishLine(*this);
            break;
        case RaceEvent::pitEntry:
            OnPitEntry(*this);
            break;
        case RaceEvent::pitExit:
            OnPitExit(*this);
            break;
        case RaceEvent::pitStopDone:
            OnPitStopDone(*this);
            break;
        case RaceEvent::racePhaseChanged:
            OnRacePhaseChanged(*this);
            break;
        case RaceEvent::firstSectorLine:
        case RaceEvent::secondSectorLine:
            break;
    }
}
