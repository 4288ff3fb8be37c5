// The phases of a session from the green flag on. What comes before the start of a race is `RaceStart`'s.
#include "camera/replay/replayman.h"
#include "foundation/text.h"
#include "game/events/raceevents.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "input/controls.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/field.h"
#include "racecontrol/racelength.h"
#include "racecontrol/racestart.h"
#include "racecontrol/safetycar.h"
#include "racecontrol/steward.h"
#include "ui/options.h"

namespace {

// The message with the race state begins with a byte that holds the yellow's state and the session's phase,
// and with six times of four bytes. Then come two bytes for each vehicle.
constexpr int raceStateHead = 25;
constexpr float SessionTimes::*raceStateTimes[] = {
    &SessionTimes::phaseStart,    &SessionTimes::green,          &SessionTimes::phaseEnd,
    &SessionTimes::skipFormation, &SessionTimes::pitExitOpening, &SessionTimes::countdownStart};

}  // namespace

// --- every step -----------------------------------------------------------------------------------
void Steward::AdvancePhase() {
    const int32_t phase = game->GetSessionPhase();
    if (!game->IsRaceSession()) {
        AdvanceTimedSession();
    } else if (phase < SessionPhase::green) {
        start->Advance();
    } else if (phase < SessionPhase::over) {
        AdvanceRace();
    } else {
        halfDistance = true;
        lights.RequestLightState(TrackLights::startSignal, 0);
    }
    if (!game->HasAuthority()) UpdateLapProgress();
    if (dynMan->IsSafetyCarInUse()) dynMan->GetSafetyCar().scoring->lapDistance = safetyCar.GetLapDistance();
    lights.UpdateStep();
}

void Steward::AdvanceTimedSession() {
    const int32_t phase = game->GetSessionPhase();
    if (phase == SessionPhase::before && field::Now() >= times.phaseStart) {
        game->SetSessionPhase(SessionPhase::green);
        lights.RequestLightState(TrackLights::pitOutSignal, PitLight::open);
    } else if (phase == SessionPhase::green && field::Now() >= times.phaseEnd) {
        game->SetSessionPhase(SessionPhase::over);
        lights.RequestLightState(TrackLights::pitOutSignal, PitLight::closed);
        halfDistance = true;
    }
}

void Steward::AdvanceRace() {
    constexpr float greenLightTime = 10;  // s
    const float now = field::Now();
    lights.RequestLightState(TrackLights::startSignal,
                             now < times.green + greenLightTime ? rules.redLights + 1 : 0);
    if (now >= times.phaseStart / 2 + times.phaseEnd / 2) halfDistance = true;
    if (lights.GetState(TrackLights::pitOutSignal) == PitLight::closed && now > times.pitExitOpening)
        lights.RequestLightState(TrackLights::pitOutSignal, PitLight::open);
    ShowTimeRemaining();
}

void Steward::ShowTimeRemaining() {
    constexpr float longestRace = 1e6f;  // s
    const float exact = std::rint(times.phaseEnd - field::Now() + 0.5f);
    if (!(exact >= 0 && exact < longestRace)) return;
    const int32_t left = int32_t(exact), interval = playerFile->timeRemainingMessages;
    if (std::exchange(lastTimeRemaining, left) == left) return;
    if (left == 60 || left == 300 || left == 600 || left == 1800 || (interval >= 1 && left % interval == 0))
        PostAddMessageEvent(FormatText("%s %d:%02d:%02d", TranslateText("Time Remaining:").c_str(),
                                       left / 3600, left / 60 % 60, left % 60));
}

void Steward::DecidePhase() {
    UpdateStandings();
    workers.UpdateWorkerFlags();
    if (!game->IsRaceSession()) return;
    safetyCar.Update();
    if (!IsSessionUnderway()) start->Decide();
}

void Steward::CheckRestartRaceKey() {
    const bool running = game->GetSessionPhase() == SessionPhase::formationLap || IsSessionUnderway();
    if (!game->IsRaceSession() || !running || IsNetworkGame() || !IsControlActive(CC_RestartRace)) return;
    game->RunOnMainThread([] {
        constexpr int32_t sameSessionFinished = SessionNumber::count;
        if (options->monitorMode || options->RealtimeExitRequest != RealtimeExit::driving) return;
        replayMan->DropAttempt();
        game->FinishSession();
        options->requestedSession = sameSessionFinished;
    });
}

// --- events ---------------------------------------------------------------------------------------
void Steward::PostNextPhase(int32_t phase, float endTime, float startTime) {
    Expect(HoldsSteps());
    field::PostDecision(SystemEvent::NextPhase, NextPhase{phase, endTime, startTime});
}

void Steward::ApplyNextPhase(int32_t phase, float endTime, float startTime) {
    Expect(HoldsSteps());
    if (phase < SessionPhase::before || phase > SessionPhase::over || std::isnan(endTime)) return;
    start->ForgetSkipKey();
    times.Begin(field::Now(), endTime);
    if (startTime > beginsNow) times.phaseStart = startTime;
    if (phase != game->GetSessionPhase()) game->SetSessionPhase(phase);
}

void Steward::ApplyCountDown(const GameEvent& event) {
    Expect(HoldsSteps());
    const auto [countdownStart, green] = CountDown::Read(event);
    if (!std::isfinite(countdownStart) || !std::isfinite(green)) return;
    start->ForgetSkipKey();
    times.countdownStart = countdownStart;
    times.Begin(green, green + times.raceTimeLimit);
    if (game->GetSessionPhase() != SessionPhase::countdown) game->SetSessionPhase(SessionPhase::countdown);
    for (VehicleSlot& slot : field::Slots()) {
        slot.scoring->lapStart = green;
        // A vehicle that was called back from the formation lap may not have crossed all lines, so its sector
        // is set.
        if (startType == StartType::formationLap && StartsOnGrid(slot))
            slot.scoring->sector = rules.startLocation ? finishLinePoint : sector2Point;
    }
}

GameEvent Steward::PrepareRaceState() const {
    GameEvent event;
    event.Init(Delivery::reliable, EventCategory::other, field::Now(), OtherEvent::RaceState,
               raceStateHead + 2 * dynMan->GetActiveCount());
    event.Put(0, uint8_t(caution.state << 4 | game->GetSessionPhase()));
    int at = 1;
    for (const auto time : raceStateTimes) event.Put(std::exchange(at, at + 4), times.*time);
    for (const VehicleSlot& slot : field::Slots()) {
        const VehicleScoring& score = *slot.scoring;
        const int state = std::clamp(score.finishStatus, 0, 3) << 6 | std::clamp(score.lapTiming, 0, 3) << 4 |
                          std::clamp(score.retirementReason, 0, 15);
        event.Put(std::exchange(at, at + 2), uint16_t(slot.index << 8 | state));
    }
    return event;
}

void Steward::ApplyRaceState(const GameEvent& event) {
    Expect(HoldsSteps());
    const int32_t phase = event.Get<uint8_t>(0) & 15, yellow = event.Get<uint8_t>(0) >> 4;
    if (event.payloadLength < raceStateHead || phase > SessionPhase::over ||
        yellow > YellowState::greenPending)
        return;
    int at = 1;
    for (const auto time : raceStateTimes) {
        const float value = event.Get<float>(std::exchange(at, at + 4));
        if (!std::isnan(value)) times.*time = value;
    }
    caution.state = yellow;
    if (phase != game->GetSessionPhase()) game->SetSessionPhase(phase);
    if (phase == SessionPhase::countdown)
        for (VehicleSlot& slot : field::Slots()) slot.scoring->lapStart = times.green;
    UpdateCautionLights();
    for (; at + 2 <= event.payloadLength; at += 2) {
        const int state = event.Get<uint16_t>(at), index = state >> 8;
        if (index >= VehicleSlot::fieldCount) continue;
        VehicleScoring& score = *dynMan->slots[size_t(index)].scoring;
        score.finishStatus = state >> 6 & 3;
        score.lapTiming = state >> 4 & 3;
        if (score.retirementReason == RetirementReason::none) score.retirementReason = state & 15;
    }
}

// --- the end --------------------------------------------------------------------------------------
void Steward::FinishFirstRunningVehicle() {
    Expect(HoldsSteps());
    for (VehicleSlot& slot : field::Slots())
        if (slot.scoring->IsRunning()) return slot.scoring->SetFinished();
}

bool Steward::AllVehiclesFinished() const {
    return std::ranges::none_of(field::Slots(),
                                [](const VehicleSlot& slot) { return slot.scoring->IsRunning(); });
}
