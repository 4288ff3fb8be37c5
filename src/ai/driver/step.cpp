// One step of an AI driver, fifty times a second: the order of its work, and what it looks after now and
// then, such as its lap's fuel, the flap of its rear wing and the chat.
#include <algorithm>

#include "ai/driver/driving.h"
#include "ai/editor/waypointeditor.h"
#include "ai/path/aidatabase.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/safetycar.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"
#include "world/weather/weather.h"

namespace {

constexpr float housekeepingInterval = 5;  // s
constexpr float slidingBadly = 2;          // times the grip that the tyres have

void WriteControls(const AIDriver& driver) {
    if (!driver.IsDriving()) return;
    Vehicle& car = driver.GetVehicle();
    Expect(std::isfinite(driver.controls.steerOut) && std::isfinite(driver.controls.brakeOut) &&
           std::isfinite(driver.controls.throttleOut));
    car.SetSteering(driver.controls.steerOut);
    car.SetBrake(driver.controls.brakeOut);
    car.SetThrottle(driver.controls.throttleOut);
}

void SlewLateralOffset(AIDriver& driver) {
    LateralControl& lateral = driver.lateral;
    if (lateral.yieldUntil > 0 && driver.driverClock > lateral.yieldUntil)
        lateral.yieldUntil = lateral.lateralTarget = 0;
    if (driver.start.startDelayDistance <= 0 && driver.pedals.frontGripMax < slidingBadly) {
        const float most = (driver.talent.composureRate * 3 + 1) * AIDriver::stepInterval;
        lateral.lateralOffset += std::clamp(lateral.lateralTarget - lateral.lateralOffset, -most, most);
    }
    lateral.lateralOffset = std::clamp(lateral.lateralOffset, std::min(lateral.lateralRoomLeft, 0.0f),
                                       std::max(lateral.lateralRoomRight, 0.0f));
}

// When a person has just handed the car to the AI, leads it back to the driver's line from wherever it is.
void NoticeTakeOver(AIDriver& driver) {
    const int mode = driver.slot->GetControlMode();
    if (std::exchange(driver.routine.lastControlMode, mode) != localPhysics || mode != aiKinematic) return;
    const float position = driver.place.lateralPosition;
    const float offset = position - AIDriver::GetLineOffset(*driver.route.Behind(), driver.line.currentLine);
    driver.lateral.lateralOffset = std::abs(offset) > std::abs(position) ? 0 : offset;
    driver.ChangeDrivingLine(driver.talent.drivingLine, 0.005f, true);
    driver.lateral.lateralOverride = 0;
}

void KeepLapBooks(AIDriver& driver) {
    PitPlan& plan = driver.plan;
    const Vehicle& car = driver.GetVehicle();
    plan.MeasureLap(car.fuel, IsSessionUnderway() && steward->caution.state == YellowState::none &&
                                  !driver.slot->pitState->inPitLane);
    driver.ReportLearningLap();
    driver.routine.nextLapBookkeeping = FLT_MAX;
    // The few metres from the grid to the finish line say too little about the road. They must not call in a
    // driver who has started on rain tyres because rain has just begun.
    if (plan.KnowsRoad()) plan.plannedCompound = driver.ChooseCompoundFromWetness();
}

void WorkRearFlap(const AIDriver& driver) {
    Vehicle& car = driver.GetVehicle();
    const float threshold = car.rearFlapOpen ? 17 : 33;  // m/s
    car.rearFlapOpen = dynMan->GetRearFlapState(*driver.slot) == DynMan::rearFlapMayOpen &&
                       driver.place.forwardSpeedAlongPath > threshold;
}

bool IsRunOver(const AIDriver& driver) {
    const bool over = game->GetSessionPhase() == SessionPhase::over;
    const int32_t laps = driver.slot->scoring->laps;
    if (game->IsRaceSession()) return over && steward->lapLimit <= laps;
    return IsQualifyingSession() && (over || steward->lapLimit <= laps + 1);
}

void KeepHouse(AIDriver& driver) {
    if (!driver.slot->IsPlayer()) {
        driver.SendPendingChat();
        if (driver.slot->scoring->finishStatus == retiredVehicle && driver.place.currentSpeed < 1)
            driver.SetState(DriverState::retired);
    }
    driver.routine.nextHousekeeping = driver.driverClock + housekeepingInterval;
    driver.CheckCondition();
    if (game->IsRaceSession()) driver.UpdatePaceFactor();
    if (driver.GetState() == DriverState::retired) return;
    if (IsRunOver(driver)) return driver.RequestPit();
    driver.pace.lightFactor = std::min(1.0f, 0.94f + 0.06f * GetAmbientLightLevel());
    driver.CheckPitStrategy();
}

}  // namespace

int GetEditorLine() {
    return waypointEditor && waypointEditor->forcedLine > 0 ? LineId::first + waypointEditor->forcedLine : 0;
}

bool DoesEditorForceAnyLine() { return waypointEditor && waypointEditor->forcedLine >= 0; }

bool IsOrderFrozen() { return steward->caution.state == YellowState::pending && steward->rules.freezeOrder; }

void AIDriver::ClearWaypointOccupancy() {
    Waypoint* waypoint = aiDatabase->GetWaypoint(std::exchange(route.occupiedIndex, -1));
    if (!waypoint) return;
    waypoint->ClearOccupants();
    if (Waypoint* partner = MainPathPartnerOf(*waypoint)) partner->ClearOccupants();
}

void AIDriver::RegisterWaypointOccupancy() {
    Waypoint* waypoint = route.Behind();
    if (!waypoint || state == DriverState::waitingOnPitCrew || state == DriverState::leavingPit ||
        (slot->IsSafetyCar() && (!safetyCar.deployed || route.IsOffMainPath())))
        return;
    route.occupiedIndex = waypoint->index;
    waypoint->AddOccupant(slot->index);
    if (Waypoint* partner = MainPathPartnerOf(*waypoint)) partner->AddOccupant(slot->index);
}

void AIDriver::Update() {
    Expect(HoldsSteps());
    if (CheckHold()) return;
    if (state <= DriverState::retired) {
        HandlePreRaceState();
        return WriteControls(*this);
    }
    PreStep();
    if (state <= DriverState::retired || !HandleRacingState()) {
        controls = {};
        return WriteControls(*this);
    }
    if (!slot->IsPlayer()) ScheduleMistakes();
    ScanTraffic();
    lateral.lateralMax = LateralControl::unbounded;
    lateral.lateralMin = -LateralControl::unbounded;
    PlanSpeed();
    if (!IsDriving()) return;

    UpdateTraffic();
    UpdateLateralTarget();
    ComputeSteering();
    ComputePedals();
    speed.targetSpeed = std::min(speed.targetSpeed, caps.hardSpeedCap);
    ShiftGears();
    UpdateLineAndRecovery();
    WriteControls(*this);
}

bool AIDriver::CheckHold() {
    traffic.passingSide = 0;
    if (!slot->inSession || (options->monitorMode && slot->IsPlayer()) || !aiDatabase->IsMainPathComplete()) {
        controls = {};
        WriteControls(*this);
        return true;
    }
    return !route.Behind() || !route.Ahead();
}

void AIDriver::PreStep() {
    SlewLateralOffset(*this);
    NoticeTakeOver(*this);
    if (driverClock > routine.nextLapBookkeeping) KeepLapBooks(*this);
    if (IsDriving()) WorkRearFlap(*this);

    caps.softSpeedCap = SpeedCaps::noSoftCap;
    caps.hardSpeedCap = SpeedCaps::noHardCap;
    SetPitLaneSpeed(SpeedCaps::noSoftCap);
    if (const int forced = GetEditorLine()) line.currentLine = forced;

    const auto& wheels = GetVehicle().wheels;
    pedals.frontGripMax = std::max(wheels[0].usage, wheels[1].usage);
    pedals.rearGripMax = std::max(wheels[2].usage, wheels[3].usage);
    lateral.weaveRamp = std::min(1.0f, lateral.weaveRamp + stepInterval);
    if (driverClock > routine.nextHousekeeping) KeepHouse(*this);
}
