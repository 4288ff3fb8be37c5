// A car changes hands between a person and its AI driver, who has to find himself wherever it is: on the
// road, in the pit lane or at his crew.
#include "ai/driver/aidriver.h"
#include "ai/driver/driving.h"
#include "ai/path/aidatabase.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

namespace {

// Decides what a driver does who gets the car in the pits. False when the car stands there for its crew.
bool ResumeInPits(AIDriver& driver) {
    constexpr float stallRadius = 1.75f;  // m
    VehicleSlot& slot = *driver.slot;
    const int32_t stop = slot.pitState->state;
    const bool atStall = SquaredDistanceTo(driver, slot.GetPitLocation()) < stallRadius * stallRadius;
    // To stand in the stall is not enough: the crew does not serve a stop that was asked for only there.
    if (stop == PitStatus::stopped || (stop == PitStatus::approaching && atStall)) {
        driver.SetState(DriverState::waitingOnPitCrew);
        return false;
    }
    const float depth = steward->rules.garageDepth;
    const DriverState state = driver.GetState();
    // Where the exit is closed the car has come too late for the formation lap.
    const bool tooLate = state > DriverState::gimpped && steward->GetClosedPitExit();
    if (state == DriverState::racing || state == DriverState::yellowFileUp || tooLate) {
        if (SquaredDistanceTo(driver, slot.GetGarageLocation()) < depth * depth) {
            driver.SetState(DriverState::exitingGarage);
        } else if (slot.pitState->inPitLane) {
            driver.SetState(DriverState::pitLaneDriving);
            if (slot.pitState->WantsStop() && !slot.pitState->passesStall)
                driver.SetRouteId(driver.route.pitPathId);
        }
    }
    driver.route.inPitLane = true;
    return true;
}

}  // namespace

void AIDriver::Reset(int path) {
    Expect(HoldsSteps());
    ClearWaypointOccupancy();
    ClearPathHints();
    driverClock = GetSessionTime();
    recovery = {.nextStuckCheck = driverClock};
    pedals.slideCheckFrom = driverClock;

    bool onTrack = false;
    if (!slot->pitState->inPitLane) {
        const Vec3 position = GetVehicle().GetReferencePosition();
        if (path >= 0) {
            traffic.leftClear = traffic.rightClear = true;
            caps.followSpeed = 2 * steward->rules.formationSpeed;
            caps.speedFloorTime = driverClock + 1;
        }
        const Waypoint* nearest = path < 0
                                      ? aiDatabase->FindNearestWaypoint(position, nullptr)
                                      : aiDatabase->FindNearestWaypointOnPath(position, nullptr, path, false);
        if (!nearest) return;
        onTrack = nearest->branchId != Waypoint::firstPitLane || MainPathPartnerOf(*nearest);
    }
    SetStateForPhase();
    if (onTrack)
        route.inPitLane = false;
    else if (!ResumeInPits(*this))
        return;

    lateral.lateralMax = 100;
    lateral.lateralMin = -100;
    lateral.weaveRamp = controls.steerOut = 0;
    place.lastFastTime = driverClock + 5;
    UpdatePathPosition();
    const int32_t phase = game->GetSessionPhase();
    if (phase == SessionPhase::pitsOpen || phase == SessionPhase::formationLap) ChooseStartLine();
    ResetLateralOffset();
    line.lineChoiceEarliest = driverClock + 5 + float(RunTimeRandom() % 30) * 0.1f;
    constexpr float startAvoidRate = 0.3f;
    lateral.RaiseAvoidRate(Side::left, startAvoidRate);
    lateral.RaiseAvoidRate(Side::right, startAvoidRate);
}

void AIDriver::StartRacing() {
    Expect(HoldsSteps());
    if (state == DriverState::retired) return;
    lateral.lateralOverride = 0;
    // Before the green light the driver waits for it, like everybody else.
    const int32_t phase = game->GetSessionPhase();
    // A person may have brought the car into the pits, and to its stall, while the driver's state is still
    // that of the road.
    const bool inPitLane = slot->pitState->inPitLane;
    if ((state != DriverState::stopped && !(inPitLane && state > DriverState::gimpped)) ||
        (phase != SessionPhase::formationLap && !IsSessionUnderway()))
        return;
    if (phase == SessionPhase::formationLap || inPitLane) Reset();
    if (state == DriverState::stopped) SetState(DriverState::racing);
}

// Ends the AI driver's wait in the pits, its parking beside the road or its retirement, since a person now
// drives the car. If it went on waiting, the other drivers would not see the car when it leaves the pits. And
// when the AI drives again, it would go on to park the car, or carry it back to its garage.
void AIDriver::HandToPerson() {
    Expect(HoldsSteps());
    const bool parked = state == DriverState::waitingOnPitCrew || state == DriverState::tryingToLeavePit ||
                        state == DriverState::tryingToLeaveGarage || state == DriverState::gimpped ||
                        (state == DriverState::retired && slot->scoring->IsRunning());
    if (parked) SetState(DriverState::stopped);
}

void VehicleSlot::ToggleAIControl() {
    Expect(HoldsSteps());
    const ControlMode mode = GetControlMode();
    if (mode != localPhysics && mode != aiKinematic) return;
    vehicle->SetControlMode(mode == localPhysics ? aiKinematic : localPhysics, true);
    statusBits |= drivenByAI | drivenByPlayer;
}
