#include "racecontrol/racestart.h"

#include "ai/driver/aidriver.h"
#include "camera/cameramanager.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "game/events/raceevents.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "input/devices/keyboard.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/field.h"
#include "racecontrol/safetycar.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"

namespace {

using field::Now;

constexpr float gridWalkLength = 300;  // s at the most
constexpr float countdownLead = 3;     // s from the decision to the countdown
constexpr float skipLead = 3;          // s from the request to the running start
constexpr std::string_view skipHint = "Press SPACE To Skip Formation Lap", beginHint = "Begin Formation Lap",
                           skippingHint = "Skipping Formation Lap ...";

bool HasFormationLap() { return steward->startType != StartType::standing; }
bool IsRollingStart() { return steward->startType == StartType::rolling; }
bool HasGridWalk() { return playerFile->Current().gridWalkthrough != 0; }
bool HasReconnaissance() { return playerFile->Current().reconnaissance != 0; }
bool IsSkipPending() { return std::abs(steward->times.skipFormation) != neverTime; }
float GetNetworkStartTime() { return float(game->raceStartDelay) + countdownLead; }

void SetStartLight(int32_t state) { steward->lights.RequestLightState(TrackLights::startSignal, state); }

void ChooseStartingView() {
    if (field::Player()) cameraManager->RequestStartingView();
}

// The times are set before the phase, because a new phase places the vehicles by them.
void EnterFormationLap() {
    steward->times.Begin(Now(), neverTime);
    game->SetSessionPhase(SessionPhase::formationLap);
}

void EnterCountdown() {
    steward->times.countdownStart = neverTime;
    steward->times.Begin(neverTime, neverTime);
    game->SetSessionPhase(SessionPhase::countdown);
}

void SetRacePhase(int32_t phase) {
    for (VehicleSlot& slot : field::Slots()) {
        slot.scoring->phase = phase;
        if (phase == RacePhase::started) slot.aiDriver->OnRaceEvent(RaceEvent::racePhaseChanged);
    }
}

// A driver who is still in the first bend when the field comes round to the green flag is a lap behind it,
// not ahead. Crossing the first sector line would begin his first lap. He is noted as past that line already,
// so that his first lap begins at the finish line.
void HoldLateStarters() {
    const VehicleSlot* const head = trackOrder.SlotAtIndex(0);
    if (!head) return;
    steward->UpdateLapProgress();
    const float late = field::GetCautionDistance(*head) - field::LapLength() / 2;
    for (VehicleSlot& slot : field::Slots())
        if (slot.scoring->sector == finishLinePoint && slot.scoring->lapDistance > 0 &&
            !field::IsInPitLane(slot) && field::GetCautionDistance(slot) < late)
            slot.scoring->sector = sector1Point;
}

}  // namespace

void RaceStart::Restart() {
    skipKey = false;
    standingStill = gridWait = 0;
    lowestCountdown = std::numeric_limits<int32_t>::max();
    presentation.Reset();
    presentationRunning = presentationDone = false;
    clockText.clear();
    clockSeconds = remindedAt = -1;
}

void RaceStart::BeginRace() {
    constexpr float reconnaissanceWait = 30, formationWait = 5;  // s
    if (presentation.LoadTrackScript()) presentationRunning = presentation.StartPresentation();
    SessionTimes& times = steward->times;
    const GameModeSettings& settings = playerFile->Current();
    const bool toldByHost =
        IsNetworkGame() && game->GetSessionPhase() == SessionPhase::green && times.phaseStart > Now();
    if (toldByHost) return;

    if (HasReconnaissance()) {
        times.Begin(reconnaissanceWait,
                    reconnaissanceWait + float(settings.reconPitOpen + settings.reconPitClosed));
        game->SetSessionPhase(SessionPhase::before);
    } else if (HasGridWalk()) {
        times.Begin(0, gridWalkLength);
        game->SetSessionPhase(SessionPhase::gridWalk);
    } else if (HasFormationLap()) {
        const float wait = IsNetworkGame() ? GetNetworkStartTime() : formationWait;
        times.Begin(wait, wait);
        game->SetSessionPhase(SessionPhase::before);
    } else {
        EnterCountdown();
    }
}

// --- by the clock ---------------------------------------------------------------------------------
void RaceStart::Advance() {
    switch (game->GetSessionPhase()) {
        case SessionPhase::before:
            return AdvanceWait();
        case SessionPhase::pitsOpen:
            return AdvancePitsOpen();
        case SessionPhase::gridWalk:
            if (HasFormationLap()) SetStartLight(1);
            if (Now() >= steward->times.phaseEnd) LeaveGrid();
            return;
        case SessionPhase::formationLap:
            return AdvanceFormationLap();
        case SessionPhase::countdown:
            return AdvanceCountdown();
    }
}

void RaceStart::LeaveGrid() { HasFormationLap() ? EnterFormationLap() : EnterCountdown(); }

void RaceStart::AdvanceWait() {
    const float left = steward->times.phaseStart - Now();
    if (left > 0) {
        if (!HasFormationLap()) return;
        SetStartLight(1);
        if (IsNetworkGame() && !HasReconnaissance()) ShowClock("", left);
    } else if (HasReconnaissance()) {
        game->SetSessionPhase(SessionPhase::pitsOpen);
        steward->lights.RequestLightState(TrackLights::pitOutSignal, PitLight::open);
    } else {
        EnterFormationLap();
    }
}

void RaceStart::AdvancePitsOpen() {
    SessionTimes& times = steward->times;
    const auto clearMessages = [] { game->RunOnMainThread(ClearMessageCenter); };
    const float left = times.phaseEnd - Now();
    const float untilClosing = times.phaseStart + float(playerFile->Current().reconPitOpen) - Now();
    if (untilClosing <= 0 && steward->lights.GetState(TrackLights::pitOutSignal) != PitLight::closed) {
        steward->lights.RequestLightState(TrackLights::pitOutSignal, PitLight::closed);
        clearMessages();
    }
    if (left <= 0) {
        clearMessages();
        if (!HasGridWalk()) return LeaveGrid();
        times.phaseEnd += gridWalkLength;
        return game->SetSessionPhase(SessionPhase::gridWalk);
    }
    SetStartLight(int32_t(std::min(left / 60 + 1, float(steward->rules.redLights))));  // one for each minute
    if (untilClosing > 0)
        ShowClock("Time until pit closes: ", untilClosing);
    else if (playerFile->pitCountdownMessage)
        ShowClock("", left);
}

void RaceStart::AdvanceFormationLap() {
    constexpr float hintTime = 1, firstGridCheck = 15;  // s
    EndPresentation();
    RemoveClock();
    SetStartLight(0);
    const float elapsed = Now() - steward->times.phaseStart;
    if (IsRollingStart()) {
        if (Now() > steward->times.phaseEnd) return GiveGreenFlag();
    } else if (elapsed < hintTime) {
        if (playerFile->pitCountdownMessage) Remind(beginHint);
    } else if (VehicleSlot* player = field::Player(); player && elapsed >= firstGridCheck) {
        player->scoring->CheckStart(false, true);
    }
    if (IsSkipPending()) AdvanceSkip();
}

void RaceStart::AdvanceSkip() {
    if (Now() < steward->times.skipFormation) return Remind(skippingHint);
    ChooseStartingView();
    field::RemoveMessage(skippingHint);
    steward->times.skipFormation = doneTime;
    IsRollingStart() ? steward->SkipFormationWithRunningStart() : EnterCountdown();
}

void RaceStart::GiveGreenFlag() {
    SessionTimes& times = steward->times;
    times.Begin(times.phaseEnd, times.phaseEnd + times.raceTimeLimit);
    field::RemoveMessage(skipHint);
    field::Announce("GreenFlag", "Green Flag!");
    SetRacePhase(RacePhase::started);
    HoldLateStarters();
    if (VehicleSlot* player = field::Player())
        player->scoring->CheckFormationRules(0, FormationCheck::atGreenFlag);
    game->SetSessionPhase(SessionPhase::green);
}

// The last red light comes on four seconds into the countdown, however many there are.
void RaceStart::AdvanceCountdown() {
    constexpr float lastLight = 4;
    EndPresentation();
    if (Now() >= steward->times.green) return GiveGreenLight();
    const float second = std::min(std::floor(Now() - steward->times.countdownStart), lastLight);
    const float lit = float(steward->rules.redLights) - (lastLight - second);
    if (lit < 1) {
        SetStartLight(0);
        const float start = steward->times.countdownStart;
        const float left = (start == neverTime ? GetNetworkStartTime() : start) - Now();
        IsNetworkGame() && left > 0 ? ShowClock("", left) : RemoveClock();
        return;
    }
    SetStartLight(int32_t(lit));
    Sound(int32_t(lastLight - second) + 1);
}

void RaceStart::GiveGreenLight() {
    for (VehicleSlot& slot : field::Slots())
        if (slot.GetControlMode() == localPhysics || slot.GetControlMode() == aiKinematic)
            slot.scoring->CheckStart(true, true);
    SetStartLight(steward->rules.redLights + 1);
    Sound(0);
    game->SetSessionPhase(SessionPhase::green);
    SetRacePhase(RacePhase::racing);
}

void RaceStart::Sound(int32_t lightsLeft) {
    if (!game->HasAuthority() || lightsLeft >= lowestCountdown) return;
    lowestCountdown = lightsLeft;
    field::Post(Delivery::reliable, EventCategory::vfx, VfxEvent::StartLightSound, 0, lightsLeft);
}

// --- decisions ------------------------------------------------------------------------------------
void RaceStart::Decide() {
    if (IsKeyTriggered(ScanCode::space) && !options->monitorMode) skipKey = true;
    switch (game->GetSessionPhase()) {
        case SessionPhase::before:
        case SessionPhase::pitsOpen:
            if (!TakeSkipKey()) return;
            RemoveClock();
            steward->lights.RequestLightState(TrackLights::pitOutSignal, PitLight::closed);
            return HasGridWalk() ? steward->PostNextPhase(SessionPhase::gridWalk, Now() + gridWalkLength)
                                 : PostStart();
        case SessionPhase::gridWalk:
            return DecideGridWalk();
        case SessionPhase::formationLap:
            return DecideFormationLap();
        case SessionPhase::countdown:
            if (steward->times.countdownStart == neverTime) PostCountDown();
            return;
    }
}

// One press of the key skips one phase: it is forgotten when the next phase begins.
bool RaceStart::TakeSkipKey() {
    if (skipKey) hwInput->keyboard.ConsumeKey(ScanCode::space);
    return skipKey;
}

void RaceStart::DecideGridWalk() {
    constexpr float shortest = 1;  // s
    const float elapsed = Now() - (steward->times.phaseEnd - gridWalkLength);
    const float endOfShow = HasFormationLap() ? 3 : 1.5f, endOfPhase = HasFormationLap() ? 4 : 1.5f;
    if ((elapsed > shortest && TakeSkipKey()) || (!presentationRunning && elapsed > endOfPhase)) {
        EndPresentation();
        PostStart();
    } else if (!presentationRunning && elapsed > endOfShow) {
        EndPresentation();
    }
}

void RaceStart::DecideFormationLap() {
    constexpr float greenLead = 1, autoSkipAfter = 1.5f;  // s
    SessionTimes& times = steward->times;
    trackOrder.Refresh();
    if (IsSkipPending() || times.phaseEnd != neverTime) return;
    if (IsRollingStart() && steward->CanGoGreen(false)) {
        times.phaseEnd = Now() + greenLead;
        return steward->PostNextPhase(SessionPhase::formationLap, times.phaseEnd, times.phaseStart);
    }
    if (!IsRollingStart() && CanStartFromGrid()) return PostCountDown();
    if (times.skipFormation == doneTime) return;

    const bool automatic = steward->rules.autoSkipFormation && Now() - times.phaseStart > autoSkipAfter;
    if (!TakeSkipKey() && !automatic) return Remind(skipHint);
    field::RemoveMessage(skipHint);
    field::RemoveMessage(beginHint);
    if (!IsRollingStart()) return PostCountDown();
    times.skipFormation = Now() + skipLead;
    field::PostDecision(SystemEvent::SkipFormation, SkipFormation{times.skipFormation});
}

void RaceStart::PostStart() {
    HasFormationLap() ? steward->PostNextPhase(SessionPhase::formationLap, neverTime) : PostCountDown();
}

void RaceStart::PostCountDown() {
    constexpr float shortest = 5, byChance = 2;  // s to the green light
    if (IsNetworkGame() && Now() < game->raceStartDelay) return;
    const float begin = Now() + countdownLead;
    field::PostDecision(SystemEvent::CountDown,
                        CountDown{begin, begin + shortest + byChance * NextRandomUnit()});
}

// Stragglers are waited for, but not for ever.
bool RaceStart::CanStartFromGrid() {
    constexpr float shortestLap = 20, patience = 10, perVehicle = 3;  // s
    constexpr float walking = 1;                                      // m/s
    const float stood = std::exchange(standingStill, 0), waited = std::exchange(gridWait, 0);
    if (Now() < steward->times.phaseStart + shortestLap) return false;

    int missing = 0, moving = 0;
    bool poleReady = false;
    for (VehicleSlot& slot : field::Slots()) {
        // A driver who has retired or waits in the pits will not come to the grid.
        if (!slot.scoring->IsRunning() || field::IsInPitLane(slot) ||
            slot.scoring->CheckStart(false, false)) {
            poleReady |= slot.scoring->place == 1;
            continue;
        }
        ++missing;
        moving += std::hypot(slot.vehicle->velocity.x, slot.vehicle->velocity.z) > walking;
    }
    const int count = dynMan->GetActiveCount();
    if (missing <= count / 4 && moving == 0) standingStill = stood + float(Game::stepLength);
    if (poleReady && missing <= 3 * count / 4) gridWait = waited + float(Game::stepLength);
    return missing == 0 || standingStill > patience || gridWait > perVehicle * float(count) + patience;
}

void Steward::SkipFormationWithRunningStart() {
    Expect(HoldsSteps());
    constexpr float shareOfPace = 0.75f;
    const float speed = shareOfPace * rules.formationSpeed;
    if (!AIDatabase::IsLocationSet(aiDatabase->GetTeleportLocation(0)))
        return field::ShowMessage("Cannot Skip Formation Lap, Running Start Locations Do Not Exist");
    times.skipFormation = doneTime;
    if (safetyCar.deployed) safetyCar.deployTime = Now() + skipLead;
    for (VehicleSlot& slot : field::Slots()) {
        Vehicle& vehicle = *slot.vehicle;
        if (vehicle.IsInGarage()) continue;
        const LocationEntry place =
            aiDatabase->GetTeleportLocation(std::clamp(slot.gridNumber, 1, dynMan->GetActiveCount()) - 1);
        vehicle.SetReferencePose(place.orientation, place.position, true);
        vehicle.SetForwardSpeed(speed);
        slot.pitState->SetDriving();
        const Waypoint* waypoint = vehicle.GetNearestWaypoint();
        slot.scoring->sector = waypoint ? waypoint->sectorId : sector2Point;
        slot.scoring->lapTiming = lapNotTimed;
        slot.scoring->cautionLaps = 0;
        slot.aiDriver->Reset();
        // A car that stood behind others has the follow speed 0, which would hold it.
        float& followSpeed = slot.aiDriver->caps.followSpeed;
        followSpeed = std::max(followSpeed, speed);
    }
    safetyCar.ReturnToStart();
    safetyCar.SetDeployed(false);
    if (!game->HasAuthority()) return;
    // The running order is that of the grid again, also for drivers who had been sent to the end of their
    // line.
    trackOrder.BuildFromGrid();
    for (VehicleSlot& slot : field::Slots())
        if (!slot.scoring->IsRunning()) trackOrder.Remove(slot);
}

// --- what the player sees -------------------------------------------------------------------------
void RaceStart::UpdatePresentation() {
    if (game->GetSessionPhase() != SessionPhase::gridWalk || presentationDone) return;
    // The presentation does not begin in a pause. When it runs already it goes on placing the view, while its
    // time stands still.
    if (game->IsPaused() && !presentation.IsRunning()) return;
    presentation.Begin();
    presentation.Update();
    presentationRunning = presentation.IsRunning();
}

void RaceStart::EndPresentation() {
    if (presentationDone.exchange(true)) return;
    game->RunOnMainThread([this] {
        presentation.Stop();
        ChooseStartingView();
    });
}

void RaceStart::ShowClock(std::string_view prefix, float secondsLeft) {
    constexpr float longest = 1e6f;
    const int32_t seconds = int32_t(std::min(secondsLeft, longest)) + 1;
    if (seconds == clockSeconds) return;
    RemoveClock();
    clockSeconds = seconds;
    clockText = FormatText("%s%02d:%02d", TranslateText(prefix).c_str(), seconds / 60, seconds % 60);
    PostAddMessageEvent(clockText);
}

void RaceStart::RemoveClock() {
    if (!clockText.empty()) PostRemoveMessageEvent(clockText);
    clockText.clear();
    clockSeconds = -1;
}

// A line stays in the message centre as long as it is repeated; once a second is enough.
void RaceStart::Remind(std::string_view text) {
    const int32_t second = int32_t(Now());
    if (std::exchange(remindedAt, second) != second) field::ShowMessage(text);
}
