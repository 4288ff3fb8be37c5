#include "racecontrol/safetycar.h"

#include "ai/driver/aidriver.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "vehicle/vehicle.h"

namespace {

bool IsThere() { return dynMan->IsSafetyCarInUse(); }
VehicleSlot& Car() { return dynMan->GetSafetyCar(); }

// Whether the safety car leads the field. As a caution begins it may still be on its way to its stall from
// the caution before, and leads nobody.
bool IsAheadOfField() {
    const int32_t yellow = steward->caution.state;
    if (yellow == YellowState::none) return !IsSessionUnderway();
    return safetyCar.deployed || yellow >= YellowState::lastLap;
}

// Whether somebody is still far behind his place in the queue. Nobody waits for who dawdles. On a road course
// the laps are long enough to catch up at the usual pace.
bool IsSomebodyCatchingUp() {
    constexpr float room = 13, gap = 60, dawdling = 0.7f;  // m for each car, m, share of the formation speed
    const VehicleSlot* const head = trackOrder.SlotAtIndex(0);
    const int32_t yellow = steward->caution.state;
    if (!head || yellow < YellowState::caution || yellow > YellowState::pitsOpen || steward->rules.roadCourse)
        return false;
    float place = field::GetCautionDistance(*head) - gap;
    return std::ranges::any_of(trackOrder.first.entries, [&](const OrderLine::Entry& entry) {
        const VehicleSlot* const slot = field::Find(entry.slot);
        place -= room;
        return slot && field::GetCautionDistance(*slot) < place && slot->scoring->IsRunning() &&
               !field::IsInPitLane(*slot) &&
               GetVehicleSpeed(*slot->vehicle) > dawdling * steward->rules.formationSpeed;
    });
}

}  // namespace

void SafetyCar::Update() {
    if (!IsThere()) return;
    ChoosePace();
    if (!deployed) return DeployInWindow();

    AIDriver& driver = *Car().aiDriver;
    constexpr int usualLine = 0, sideLine = 6;
    constexpr float changeRate = 0.005f;
    if (waitingForLeader)
        WaitForLeader();
    else
        driver.ChangeDrivingLine(field::Now() < holdLineUntil ? sideLine : usualLine, changeRate, false);
    if (steward->caution.state == YellowState::none && game->GetSessionPhase() != SessionPhase::formationLap)
        SendToPits();

    // The safety car stands in its stall. It may have missed the line at the pit entry, pressed off the pit
    // road.
    if (driver.GetState() == DriverState::waitingOnPitCrew) return SetDeployed(false);

    // The safety car also begins in the pit lane: its turn is over only when it comes back there.
    if (driver.route.inPitLane && !wasInPitLane) {
        if (!StaysOut()) SetDeployed(false);
        return;
    }
    wasInPitLane = driver.route.inPitLane;
}

// The leader closes up first: at the slower pace he would be stuck behind those who wait to let him by.
void SafetyCar::ChoosePace() { gathersField = deployed && !waitingForLeader && IsSomebodyCatchingUp(); }

void SafetyCar::DeployInWindow() {
    const int32_t yellow = steward->caution.state;
    if (yellow == YellowState::none || yellow == YellowState::lastLap || yellow == YellowState::greenPending)
        return;
    const VehicleSlot& leader = steward->GetLeader();
    if (!leader.IsInUse()) return;
    const float place = leader.vehicle->GetTrackDistance();
    const auto [from, to] = aiDatabase->SafetyCarReleaseDist;
    if (place <= from * field::LapLength() || place >= to * field::LapLength()) return;
    Deploy(true);
    SetDeployed(true);
    // The leader has run a caution lap before the safety car came out. The safety car is credited with that
    // lap.
    if (yellow > YellowState::pending) field::PostDecision(SystemEvent::SafetyCarLaps);
}

void SafetyCar::WaitForLeader() {
    constexpr float near = 50, closedUp = 30;  // m
    const VehicleSlot* leader = trackOrder.SlotAtIndex(0);
    if (!leader) return;
    float lead = field::ShorterWay(GetTrackDistance() - leader->vehicle->GetTrackDistance());
    if (lead < -near) return;
    if (const Waypoint* waypoint = leader->vehicle->GetNearestWaypoint(); waypoint && lead < near)
        lead = Dot(Car().vehicle->position - leader->vehicle->position, waypoint->lines.front().direction);
    if (lead < closedUp) StopWaitingForLeader();
}

// Whether the safety car is still on the track itself, and not about to cross the finish line.
bool SafetyCar::StaysOut() const {
    constexpr float notice = 2;  // s
    const Waypoint* waypoint = Car().aiDriver->FindCurrentWaypoint();
    return waypoint && waypoint->next && waypoint->next->branchId == Waypoint::mainPath &&
           waypoint->lapDistance + notice * GetVehicleSpeed(*Car().vehicle) <= field::LapLength();
}

void SafetyCar::Deploy(bool waitForLeader) {
    if (!IsThere()) return;
    deployTime = field::Now();
    holdLineUntil = -1;
    AIDriver& driver = *Car().aiDriver;
    driver.LeavePit();
    driver.SetRouteId(Waypoint::mainPath);
    driver.caps.softSpeedCap = driver.caps.pitLaneSpeed = steward->rules.formationSpeed;
    Car().vehicle->StartEngine(false);
    lapsRun = sector = 0;
    waitingForLeader = waitForLeader;
    wasInPitLane = true;
    deployDistance = GetTrackDistance();
}

void SafetyCar::SetDeployed(bool on) {
    if (!IsThere() || std::exchange(deployed, on) == on) return;
    field::PostDecision(on ? SystemEvent::SafetyCarOn : SystemEvent::SafetyCarOff);
}

void SafetyCar::SetDeployedQuiet(bool on) {
    if (on && !deployed) sector = 0;
    deployed = on && IsThere();
}

void SafetyCar::Arm() { lapsRun = 0; }

void SafetyCar::SendToPits() {
    if (IsThere() && deployed && Car().GetControlMode() == aiKinematic) Car().aiDriver->RequestPit();
}

void SafetyCar::ReturnToStart() {
    if (!IsThere()) return;
    if (Car().IsInUse()) Car().ResetToStart();
    if (Car().GetControlMode() == aiKinematic) Car().aiDriver->Retire();
    sector = 0;
    wasInPitLane = true;
}

bool SafetyCar::SetMode(int32_t newSector) {
    if (!IsThere()) return false;
    if (newSector == finishLinePoint && sector == sector2Point && IsAheadOfField()) CountLap();
    if (game->GetSessionPhase() == SessionPhase::formationLap) SendToPits();
    return std::exchange(sector, newSector) != newSector;
}

// The field's caution laps are counted from the lap that the safety car is on.
void SafetyCar::CountLap() {
    if (!IsThere()) return;
    ++lapsRun;
    for (VehicleSlot& slot : field::Slots()) --slot.scoring->cautionLaps;
}

void SafetyCar::HoldDrivingLine() {
    constexpr float holdTime = 2;  // s
    holdLineUntil = field::Now() + holdTime;
}

float SafetyCar::GetTrackDistance() const { return IsThere() ? Car().vehicle->GetTrackDistance() : 0; }

// The safety car's scoring gets its sector here, since the timing lines set it for the field alone.
float SafetyCar::GetLapDistance() const {
    if (!IsThere()) return 0;
    Car().scoring->sector = sector;
    return Car().vehicle->GetLapDistance();
}
