// A vehicle's way through the pits: the request, the lane's entry, its stall and the exit.
#include "racecontrol/pits/vehiclepitstate.h"

#include <algorithm>
#include <cmath>

#include "ai/driver/aidriver.h"
#include "ai/path/aidatabase.h"
#include "camera/cameramanager.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/events/eventtypes.h"
#include "game/events/raceevents.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "game/settings/speedunit.h"
#include "hud/onscreen.h"
#include "racecontrol/pits/exitworker.h"
#include "racecontrol/pits/pitcrew.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/safetycar.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "racecontrol/vehiclescoring.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"

namespace {

// Indices of `PitParams::Preparation`.
constexpr size_t requestLife = 0, crewPreparation = 1;

// On some tracks the entry of the pit lane cannot be told from the road. There, only a vehicle that means to
// stop counts as in the pit lane.
bool TakesEverybodyIn() {
    const KeyValueNode* const key = FindSeasonKey("PitlaneBoundary");
    if (!key || !key->value) return true;
    return *key->value != "0" && !TextEqualNoCase(*key->value, "No") &&
           !TextEqualNoCase(*key->value, "False");
}

bool MeansToStop(const VehicleSlot& slot) {
    if (IsDrivenByPlayer(slot)) return slot.pitState->state == PitStatus::requested;
    const DriverState state = slot.aiDriver->GetState();
    return slot.GetControlMode() == aiKinematic &&
           (state == DriverState::readyForPitLane || state == DriverState::pitLaneDriving ||
            state == DriverState::yellowReadyForPitLane);
}

bool BreaksRedLight(const VehicleSlot& slot, TrackLights::Signal light) {
    return steward->lights.GetState(light) == PitLight::closed && GetFlagRules() != FlagRules::none &&
           IsDrivenHere(slot);
}

void ShowAutomaticPitMenu(bool isRequest) {
    game->RunOnMainThread([isRequest] { OnAutomaticPitMenuEvent(isRequest); });
}

void WelcomePlayer(VehiclePitState& pit) {
    ShowAutomaticPitMenu(false);
    pit.pitsOpen = pit.CanPitNow();
    if (!pit.pitsOpen) pit.slot->scoring->ShowWarning("Entered Closed Pitlane (Cannot Make Pitstop)");
    pit.enteredWithoutCaution = steward->caution.state == YellowState::none;
    if (!pit.slot->vehicle->IsSpeedLimiterOn()) ShowPitSpeedLimit();
}

void TellOfRequest(const VehiclePitState& pit, bool stands) {
    if (!IsDrivenByPlayer(*pit.slot)) return;
    constexpr std::string_view requested = "Pitstop Requested", unrequested = "Pitstop Unrequested";
    field::RemoveMessage(stands ? unrequested : requested);
    field::ShowMessage(stands ? requested : unrequested);
}

// A player who drove through the pits under a caution has not served his penalty by that, and is told so.
void RemindOfPenalty(const VehiclePitState& pit) {
    const int32_t kind = pit.slot->scoring->penalties.GetNextInPits().kind;
    if (kind == noPenalty || pit.enteredWithoutCaution || !IsDrivenByPlayer(*pit.slot)) return;
    PostAddMessageEvent(TranslateText(kind == stopGoPenalty ? "Stop/Go Penalty:" : "Drive-Thru Penalty:") +
                        TranslateText(" Pending"));
}

void RejoinRunningOrder(VehicleSlot& slot, bool stopMade) {
    constexpr float marginWithoutStop = 200;  // m
    VehicleScoring& scoring = *slot.scoring;
    // A vehicle that was in its stall when the caution began joins the queue here. If it joined at the finish
    // line, it would count as a lap behind the others, and drive round the whole queue to win that lap back.
    scoring.SetFollowing(true);
    // A vehicle that comes out ahead of the safety car has a lap to drive to the end of the queue.
    const bool aheadOfSafetyCar =
        safetyCar.deployed &&
        slot.vehicle->GetLapDistance() > safetyCar.GetLapDistance() + (stopMade ? 0 : marginWithoutStop);
    scoring.cautionLaps = aheadOfSafetyCar ? -1 : 0;
    trackOrder.Add(slot, field::Now());
}

// A vehicle that starts a race from a garage beyond the finish line is on its first lap already: at the end
// of that lap it crosses the line for the first time.
void BeginFirstLapBeyondLine(VehicleSlot& slot) {
    constexpr int32_t firstSector = 0, lastSector = 2;
    VehicleScoring& scoring = *slot.scoring;
    if (!game->IsRaceSession() || !IsSessionUnderway() || scoring.lapTiming != lapNotTimed) return;
    const Waypoint* waypoint = slot.vehicle->GetNearestWaypoint();
    if (scoring.sector == lastSector && waypoint && waypoint->sectorId == firstSector)
        scoring.sector = firstSector;
}

enum class Arrival { notYet, arrived, missed };

Arrival CheckArrival(VehicleSlot& slot) {
    constexpr float reach = 5, shortest = 1.5f, widest = 1.5f;  // m
    constexpr float leastHeading = 0.85f;
    const VehicleSlot::Place stall = slot.GetPitLocation();
    Matrix33 axes;
    axes.SetEuler(stall.angles);
    const Vehicle& vehicle = *slot.vehicle;
    const Vec3 offset = axes.TransposeTimes(vehicle.GetReferencePosition() - stall.position);
    const bool beyond = offset.z < 0;
    if (offset.Length() > reach || std::abs(offset.x) > widest ||
        Dot(vehicle.orientation.Column(2), axes.Column(2)) < leastHeading)
        return beyond ? Arrival::missed : Arrival::notYet;
    // The crew catches a vehicle that rolls past its marks, so that one may still be moving.
    const float fastest = beyond ? 2 : 0.2f;  // m/s
    return offset.z <= shortest && GetVehicleSpeed(vehicle) < fastest ? Arrival::arrived : Arrival::notYet;
}

// A series without pit stops still has its penalties served in the stall.
bool IsAttended(const VehiclePitState& pit) {
    const VehicleScoring& scoring = *pit.slot->scoring;
    return !IsDrivenByPlayer(*pit.slot) || pit.IsServiceAvailable() ||
           (!pit.ArePitStopsAvailable() && scoring.IsRunning() && pit.IsStopGoSelected());
}

// Calls off a request that has stood too long, since AI team-mates do not come in while it stands. That also
// goes for a driver whom the crew would not serve.
void AwaitRequestedStop(VehiclePitState& pit, float now) {
    if (now - pit.stateTime > pit.params.Preparation[requestLife]) {
        pit.CancelRequest();
        return TellOfRequest(pit, false);
    }
    if (IsDrivenByPlayer(*pit.slot) && IsAttended(pit) && pit.requestTime > 0 &&
        now - pit.requestTime > pit.params.Preparation[crewPreparation]) {
        pit.requestTime = 0;
        field::ShowMessage("Crew Is Ready For Pitstop");
    }
}

void ApproachStall(VehiclePitState& pit, float now) {
    const Arrival arrival = CheckArrival(*pit.slot);
    if (arrival == Arrival::missed && IsDrivenByPlayer(*pit.slot) &&
        pit.slot->vehicle->model->GetDriverAid(aidAutopit) != 0)
        pit.SetState(PitStatus::leaving);
    if (arrival != Arrival::arrived) return;
    if (IsAttended(pit)) {
        pit.stop.accepted = false;
        pit.SetState(PitStatus::stopped);
        pit.StartPitStop(now);
    } else {
        pit.SetState(PitStatus::leaving);
        if (!playerFile->noAIControl) options->RealtimeExitRequest = RealtimeExit::leaveNow;
    }
}

void ShowPitTimer(PitStop& stop, float now) {
    const auto tenths = int32_t((now - stop.start) * 10);
    if (std::exchange(stop.tenthsShown, tenths) == tenths) return;
    const std::string heading = TranslateText("Pit Timer:");
    const bool described = playerFile->pitstopDescription && !stop.description.empty();
    PostRemoveMessageEvent(heading, true);
    PostAddMessageEvent((described ? stop.description + ", " : "") + heading +
                        FormatText(" %.1f", tenths / 10.0));
}

void BeServed(VehiclePitState& pit, float now) {
    if (!pit.stop.accepted) return pit.StartPitStop(now);
    pit.stopMade = true;
    if (pit.slot == dynMan->GetViewedSlot()) ShowPitTimer(pit.stop, now);
    pit.StepPitStop(now);
}

// Whether the vehicle is on the track itself. It may have come back there without passing the line at the pit
// exit.
bool IsOnMainPath(Vehicle& vehicle) {
    const Waypoint* waypoint = vehicle.GetNearestWaypoint();
    if (!waypoint || waypoint->branchId != Waypoint::mainPath) return false;
    waypoint = aiDatabase->FindNearestWaypoint(vehicle.position, nullptr);
    return waypoint && waypoint->branchId == Waypoint::mainPath;
}

}  // namespace

void ShowPitSpeedLimit() {
    constexpr float noLimit = 256;  // m/s
    const float limit = steward->rules.pitSpeedLimit;
    if (limit >= noLimit) return;
    const SpeedUnit& unit = GetSpeedUnit();
    PostAddMessageEvent(FormatText("%s %d ", TranslateText("Pit Speed Limit:").c_str(),
                                   RoundFloatToInt(float(limit * unit.perMeterPerSecond))) +
                        TranslateText(unit.name));
}

VehiclePitState::VehiclePitState() = default;
VehiclePitState::~VehiclePitState() = default;

void VehiclePitState::Reset() {
    Expect(HoldsSteps());
    for (PitMenuEntry& entry : menu) entry.valueText.clear();
    plan.count = -1;
    state = PitStatus::none;
    stateTime = requestTime = 0;
    inPitLane = pitsOpen = enteredWithoutCaution = true;
    atPitEntry = exitLineAhead = stopMade = passesStall = pitView = false;
    stop = {};
    activeCrew = nullptr;
    normalCrew.reset();
    tenSecondCrew.reset();
    exitWorker.reset();
}

// --- states ---------------------------------------------------------------------------------------

void VehiclePitState::SetState(int32_t newState) {
    Expect(HoldsSteps());
    if (newState == state) return;
    const bool callsCrew = newState == PitStatus::requested ||
                           (newState == PitStatus::approaching && state != PitStatus::requested);
    if (callsCrew && !slot->vehicle->IsInGarage()) {
        if (IsDrivenByPlayer(*slot)) ShowAutomaticPitMenu(newState == PitStatus::requested);
        requestTime = field::Now();
    }
    field::Post(Delivery::reliable, EventCategory::other, OtherEvent::PitState,
                PitState{newState, slot->scoring->lapTiming}, slot->index);
    TakeState(newState, field::Now());
}

void VehiclePitState::ApplyPitStateEvent(const GameEvent& event) {
    Expect(HoldsSteps());
    // An event that this instance has posted itself took effect at once, and may be out of date by now.
    if (IsDrivenHere(*slot)) return;
    const auto [newState, lapTiming] = PitState::Read(event);
    if (newState > PitStatus::leaving || lapTiming > lapTimed) return;
    slot->scoring->lapTiming = lapTiming;
    TakeState(newState, event.time);
    if (slot->GetControlMode() != remoteVehicle) return;
    if (newState == PitStatus::none) LeavePitLane(false);
    if (newState == PitStatus::approaching) EnterPitLane(false);
    if (newState == PitStatus::stopped) stopMade = true;  // counts for a co-driver here who takes over
}

void VehiclePitState::TakeState(int32_t newState, float time) {
    Expect(HoldsSteps());
    state = newState;
    stateTime = time;
    ChooseCrew();
    if (state == PitStatus::none && activeCrew) activeCrew->Hide();
    if (state != PitStatus::requested && state != PitStatus::approaching) return;
    if (activeCrew) {
        activeCrew->Show(!IsServiceAvailable());
        const VehicleSlot::Place stall = slot->GetPitLocation();
        for (PitCrew* crew : {normalCrew.get(), tenSecondCrew.get()})
            crew->Place(stall.position, stall.angles);
    }
    LapRecord* const lap = slot->scoring->FindLapRecord(slot->scoring->laps);
    if (lap && state == PitStatus::approaching) lap->pitStop = true;
}

void VehiclePitState::RequestPitStop() {
    Expect(HoldsSteps());
    if (WantsStop()) return;
    SetState(PitStatus::requested);
    if (atPitEntry) EnterPitLane(true);
}

// In the garage or the pit lane the state does not become `none`: that would tell the other instances that
// the vehicle has left the pits.
void VehiclePitState::CancelRequest() {
    Expect(HoldsSteps());
    if (state == PitStatus::requested) SetState(inPitLane ? PitStatus::leaving : PitStatus::none);
}

void VehiclePitState::TogglePitRequest() {
    Expect(HoldsSteps());
    if (state == PitStatus::approaching || state == PitStatus::stopped) return;
    const bool request = !WantsStop();
    request ? RequestPitStop() : CancelRequest();
    TellOfRequest(*this, request);
}

void VehiclePitState::SetDriving() {
    Expect(HoldsSteps());
    BreakOffStop();
    state = PitStatus::none;
    inPitLane = atPitEntry = exitLineAhead = false;
    if (exitWorker) exitWorker->Hide();
}

void VehiclePitState::SetInGarage() {
    Expect(HoldsSteps());
    BreakOffStop();
    state = PitStatus::leaving;
    inPitLane = exitLineAhead = true;
    passesStall = false;
    if (exitWorker) exitWorker->Hide();
}

bool VehiclePitState::CanPitNow() const {
    const int32_t yellow = steward->caution.state;
    if (!steward->rules.closePits || yellow == YellowState::none) return true;
    if (yellow <= YellowState::caution || steward->rules.pitsClosedLaps >= SessionRules::pitsNeverReopen)
        return false;
    if (yellow != YellowState::pitsOpenToLeadLap) return true;
    const VehicleScoring &own = *slot->scoring, &leader = *steward->GetLeader().scoring;
    const int32_t lapsBehind = leader.laps - own.laps;
    return lapsBehind < 1 || (lapsBehind == 1 && leader.lapDistance <= own.lapDistance);
}

bool VehiclePitState::IsServiceAvailable() const {
    const int32_t status = slot->scoring->finishStatus, phase = game->GetSessionPhase();
    const bool formationLap = steward->startType == StartType::formationLap &&
                              (phase == SessionPhase::formationLap || phase == SessionPhase::countdown);
    return status != finishedVehicle && status != disqualifiedVehicle &&
           (IsSessionUnderway() || formationLap) && ArePitStopsAvailable();
}

// --- the pit lane ---------------------------------------------------------------------------------

void VehiclePitState::EnterPitLane(bool atLine) {
    Expect(HoldsSteps());
    atPitEntry = true;
    if (inPitLane || (!TakesEverybodyIn() && !MeansToStop(*slot))) return;
    VehicleScoring& scoring = *slot->scoring;
    const bool inGarage = slot->vehicle->IsInGarage();
    pitsOpen = enteredWithoutCaution = true;
    if (IsDrivenByPlayer(*slot) && atLine && !inGarage) WelcomePlayer(*this);
    if (scoring.IsFollowingSafetyCar() && slot->IsPlayer() && IsDrivenHere(*slot))
        scoring.CheckFormationRules(0, FormationCheck::atPitEntrance);

    inPitLane = exitLineAhead = true;
    stopMade = false;
    passesStall = !inGarage && state != PitStatus::requested && enteredWithoutCaution &&
                  scoring.penalties.GetNextInPits().kind == driveThruPenalty;
    trackOrder.Remove(*slot);
    scoring.InvalidateLapInPitLane();
    SetState(inGarage ? PitStatus::leaving : PitStatus::approaching);
    if (BreaksRedLight(*slot, TrackLights::pitInSignal)) scoring.PenalizePitEntryClosed();
}

void VehiclePitState::LeavePitLane(bool atLine) {
    Expect(HoldsSteps());
    atPitEntry = false;
    VehicleScoring& scoring = *slot->scoring;
    const int32_t yellow = steward->caution.state;
    if (std::exchange(inPitLane, false)) {
        BeginFirstLapBeyondLine(*slot);
        driveThruDue = scoring.CountDriveThruPenalties() > 0;
        SetState(PitStatus::none);
        // Drives through the pits on the way to the grid, before the race, do not count as pit stops.
        if (game->GetSessionPhase() != SessionPhase::pitsOpen) ++scoring.pitStops;
        if (BreaksRedLight(*slot, TrackLights::pitOutSignal))
            scoring.PenalizePitExitClosed();
        else if (game->GetSessionPhase() == SessionPhase::green && yellow == YellowState::none)
            scoring.phase = RacePhase::racing;
    }
    // The line counts once, for a vehicle that comes out of the pits: it is touched in several passes of the
    // collision, and a vehicle on the track may brush it.
    if (atLine && std::exchange(exitLineAhead, false)) {
        if (IsDrivenByPlayer(*slot)) game->RunOnMainThread(RevertTemporaryHudOption);
        if (driveThruDue && !stopMade && enteredWithoutCaution && IsDrivenHere(*slot))
            scoring.RequestServePenalty(driveThruPenalty);
        RemindOfPenalty(*this);
        if (yellow >= YellowState::caution && yellow <= YellowState::lastLap && scoring.IsRunning())
            RejoinRunningOrder(*slot, stopMade);
    }
    pitsOpen = true;
    if (!exitLineAhead) enteredWithoutCaution = true;  // the checks at the exit line need the old value
    if (exitWorker) exitWorker->Hide();
}

void VehiclePitState::Update(float now) {
    Expect(HoldsSteps());
    constexpr int idleInterval = Game::stepsPerSecond / 2;
    if (slot->IsSafetyCar() || (!WantsStop() && game->GetStepCounter() % idleInterval != 0)) return;
    if (state != PitStatus::none && exitWorker) exitWorker->Update(*slot);

    if (state == PitStatus::requested)
        AwaitRequestedStop(*this, now);
    else if (state == PitStatus::approaching)
        ApproachStall(*this, now);
    else if (state == PitStatus::stopped)
        BeServed(*this, now);

    if (inPitLane && IsOnMainPath(*slot->vehicle)) LeavePitLane(false);
    if (state != PitStatus::stopped) EndPitView();
}

void VehiclePitState::EndPitView() {
    Expect(HoldsSteps());
    if (std::exchange(pitView, false)) game->RunOnMainThread([] { cameraManager->RestoreDrivingView(); });
}

// --- the player's strategy ------------------------------------------------------------------------

void VehiclePitState::CheckPlannedStops() {
    Expect(HoldsSteps());
    const int32_t lap = slot->scoring->laps + 1;
    if (!game->IsRaceSession() || game->GetSessionPhase() == SessionPhase::over || lap == steward->lapLimit)
        return;
    for (const PlannedStops::Stop& planned : plan.InUse())
        if (planned.lap == lap && !inPitLane && !WantsStop()) TogglePitRequest();
}

int32_t VehiclePitState::GetNextPlannedStopLap() const {
    for (const PlannedStops::Stop& planned : plan.InUse())
        if (planned.lap > slot->scoring->laps && planned.lap < steward->lapLimit) return planned.lap;
    return -1;
}
