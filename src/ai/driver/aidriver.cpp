// An AI driver's life: how it gets ready for a session and finds itself on the track.
#include "ai/driver/aidriver.h"

#include <algorithm>

#include "ai/driver/driving.h"
#include "ai/path/aidatabase.h"
#include "content/contentfile.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "vehicle/vehicle.h"

namespace {

constexpr size_t longestVehiclePath = 511;
constexpr float spotRadiusSquared = 3;  // m²

float PickWeavePeriod() { return float(2 + RunTimeRandom() % 8); }

void LoadLearning(AIDriver& driver) {
    driver.learning.Clear();
    const std::string& vehicleFile = driver.slot->vehicleFile;
    const std::string name = GetTrackLearningFileName();
    if (name.empty() || vehicleFile.size() > longestVehiclePath) return;
    const std::string_view folder = StripToFolder(vehicleFile);
    const VehicleArchives archives(folder);
    const std::string path = FindContentFileQuietly(folder, name, ".ini");
    if (!path.empty()) driver.learning.Load(path);
}

// Clears everything that the driving of one session leaves behind.
void ForgetDriving(AIDriver& driver) {
    driver.controls = {};
    driver.place = {};
    driver.line = {};
    driver.lateral = {};
    driver.aim = {.aimPoint = {}, .steeringLockAngle = driver.GetVehicle().steeringLock};
    driver.speed = {};
    driver.pedals = {};
    driver.mistakes = {};
    driver.recovery = {};
    driver.traffic = {};
    driver.start = {.lastPhase = driver.start.lastPhase};
    driver.routine = {.lastControlMode = driver.slot->GetControlMode()};
    driver.chat.chatCooldown = 0;
    driver.chat.devChat = false;
    driver.plan.wetness = {};
    driver.caps.hardSpeedCap = SpeedCaps::noHardCap;
    driver.SetPitLaneSpeed(SpeedCaps::noHardCap);
}

void MeasureCar(AIDriver& driver) {
    const Vehicle& car = driver.GetVehicle();
    const Vehicle::GraphicsLayout& body = car.graphicsLayout;
    // Open wheels stand out of the body, so the car is at least as wide as its wheels.
    const float overWheels = (car.extents.left + car.extents.right) / 0.75f;
    const float length = std::abs(body.bodyRear - body.bodyFront);
    const float width = std::max(std::abs(body.bodyLeft - body.bodyRight), overWheels);
    if (length > 0 && width > 0) driver.ownLength = length, driver.ownWidth = width;
}

void PickWeave(AIDriver& driver) {
    const int spread = driver.line.drivingLineCount == 1 ? 90 : 60;  // cm
    driver.lateral.weavePeriod = PickWeavePeriod();
    driver.lateral.weaveAmplitude =
        (float(RunTimeRandom() % spread) * 0.01f + 0.1f) * aiDatabase->acceptabledriverlinenoise;
}

void ChooseStartBranch(DriverRoute& route) {
    route.routeId = DriverRoute::mainPath;
    route.gridPathWaypoint = nullptr;
    route.inPitLane = false;
    const bool fromPits = !game->IsRaceSession() && route.pitEntryWaypoint;
    route.branchAhead = route.previousBranchAhead = fromPits ? route.pitLaneId : steward->rules.startLocation;
}

}  // namespace

// Gives 0 while a session is being prepared, since the clock still shows the end of the previous session.
float GetSessionTime() { return game->IsRunning() ? float(game->GetSimTime()) : 0; }

float SquaredDistanceTo(const AIDriver& driver, const VehicleSlot::Place& place) {
    return (driver.GetVehicle().GetReferencePosition() - place.position).LengthSquared();
}

void AIDriver::Restart(bool reload) {
    Expect(HoldsSteps());
    if (slot->index == TrackLearning::learningSlot) AbandonTrackLearning();
    ClearWaypointOccupancy();  // else the other drivers would avoid this car where it no longer is
    route = {};                // its pointers may lead to the waypoints of another track
    FindPitPath();
    recovery = {};
    start = {};
    controls.steerOut = lateral.lateralShift = 0;
    caps.hardSpeedCap = SpeedCaps::noHardCap;
    SetPitLaneSpeed(SpeedCaps::noSoftCap);
    aim.steeringLockAngle = GetVehicle().steeringLock;
    lateral.weavePeriod = PickWeavePeriod();
    routine.nextHousekeeping = -1;
    pace = {.speedScale = talent.speedCeiling};
    SetState(DriverState::stopped);

    if (reload) {
        LoadLearning(*this);
        estimates = {};
        pitWaitUntil = 0;
        talent.aggression = 0;
        LoadTalent();
        OnRaceEvent(RaceEvent::sessionStart);
        if (IsDriving()) {
            routine.nextLapBookkeeping = FLT_MAX;
            GetVehicle().ScalePerformance(aiDatabase->aiSpeedFactor);
        }
    }
    aggressionMargin = 4 - talent.aggression;
}

void AIDriver::ResetForSession() {
    ClearWaypointOccupancy();
    PlanPitStops();
    ForgetDriving(*this);
    MeasureCar(*this);
    aggressionMargin = 4 - talent.aggression;
    line.drivingLineCount = aiDatabase->drivinglines;
    line.currentLine = line.previousLine = line.wantedLine = talent.drivingLine;
    driverClock = GetSessionTime();
    mistakes.nextMistakeTime = driverClock + PickFirstMistakeTime();

    FindPitPath();
    ChooseStartBranch(route);
    PickWeave(*this);
    SetState(DriverState::stopped);
    OnRaceEvent(RaceEvent::sessionStart);
    ClearPathHints();
    UpdatePathPosition();
    caps.softSpeedCap = SpeedCaps::noSoftCap;
    aim.nearLateral = aim.farLateral = place.lateralPosition;
    plan.TakePitThresholds(GetVehicle());
}

void AIDriver::SetState(DriverState newState) {
    Expect(HoldsSteps());
    if (newState == state) return;
    if (chat.devChat && IsNetworkGame()) SendChat(GetDriverStateName(newState));
    std::shift_right(stateHistory.begin(), stateHistory.end(), 1);
    stateHistory.front() = state = newState;
}

void AIDriver::Retire() {
    Expect(HoldsSteps());
    slot->pitState->CancelRequest();
    GetVehicle().StopEngine();
    SetState(DriverState::retired);
}

bool AIDriver::IsDriving() const { return GetVehicle().controlMode == aiKinematic; }

bool AIDriver::IsAtGarageSpot() const {
    return SquaredDistanceTo(*this, slot->GetGarageLocation()) < spotRadiusSquared;
}

bool AIDriver::IsAtPitSpot() const {
    return SquaredDistanceTo(*this, slot->GetPitLocation()) < spotRadiusSquared;
}

void AIDriver::SetPitLaneSpeed(float limit) {
    Expect(HoldsSteps());
    if (slot->IsSafetyCar()) return;
    caps.pitLaneSpeed = limit == sessionPitLimit ? steward->rules.pitSpeedLimit : limit;
}

void AIDriver::LowerSpeedCap(float value, bool hard) {
    float& cap = hard ? caps.hardSpeedCap : caps.softSpeedCap;
    cap = std::min(cap, value);
}
