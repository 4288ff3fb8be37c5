// A full-course yellow from the flag to the restart: the authority's decisions, and what every instance does
// at each stage.
#include "ai/driver/aidriver.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "game/events/raceevents.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "input/controls.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/field.h"
#include "racecontrol/results/results.h"
#include "racecontrol/rules/rules.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/safetycar.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "vehicle/vehicle.h"

namespace {

constexpr int32_t mostYellowLaps = 1000;

// The vehicle that leads the caution from stage to stage: the first one that is really there.
const VehicleSlot* FindHeadOfField(int32_t state) {
    constexpr float silence = 3;  // s
    for (int i = 0; i < VehicleSlot::fieldCount; ++i) {
        const VehicleSlot* slot = state <= YellowState::pending
                                      ? field::Find(steward->standings.order[size_t(i)])
                                      : trackOrder.SlotAtIndex(i);
        // A vehicle that has retired in the lead would never join the queue, and the caution would never
        // begin.
        if (slot && slot->scoring->IsRunning() && !field::IsSilent(*slot, silence)) return slot;
    }
    return nullptr;
}

// The laps that the field has been led under this caution. Without a safety car the leader's own laps count.
int32_t GetLapsLed(const VehicleSlot& head) {
    return dynMan->IsSafetyCarInUse() ? safetyCar.lapsRun : head.scoring->cautionLaps;
}

int32_t PickYellowLaps() {
    const int32_t byChance = std::clamp(GetRuleInt("RandomYellowLaps", 1), 0, mostYellowLaps);
    return std::clamp(GetRuleInt("MinimumYellowLaps", 2), 0, mostYellowLaps) +
           RunTimeRandom() % (byChance + 1);
}

void ForEachAIDriver(void (AIDriver::*operation)()) {
    for (VehicleSlot& slot : field::Slots())
        if (slot.GetControlMode() == aiKinematic) (*slot.aiDriver.*operation)();
}

bool HasTakenCaution(const VehicleSlot& slot) {
    return !slot.scoring->IsRunning() || slot.scoring->IsFollowingSafetyCar() || field::IsInPitLane(slot);
}

bool ReachesLineWithin(const VehicleSlot& slot, float seconds) {
    return slot.scoring->lapDistance + seconds * GetVehicleSpeed(*slot.vehicle) > field::LapLength();
}

// Where on the lap the first place of a running start lies, in m.
std::optional<float> FindRunningStartDistance() {
    const LocationEntry place = aiDatabase->GetTeleportLocation(0);
    if (!AIDatabase::IsLocationSet(place)) return std::nullopt;
    const Waypoint* waypoint =
        aiDatabase->FindNearestWaypoint(place.position, aiDatabase->GetWaypoint(aiDatabase->teleportwp));
    if (!waypoint) return std::nullopt;
    return waypoint->lapDistance;
}

// --- what each stage begins with ------------------------------------------------------------------
void WaveGreenFlag() {
    field::Announce("GreenFlag", "Green Flag!");
    steward->times.green = field::Now();
}

void EndCaution() {
    for (VehicleSlot& slot : field::Slots()) {
        slot.scoring->SetFollowing(false);
        if (!game->HasAuthority()) continue;
        for (int left = slot.scoring->CountLongestLinePenalties(); left > 0; --left)
            slot.scoring->RequestServePenalty(longestLinePenalty);
    }
    if (game->GetSessionPhase() != SessionPhase::green) WaveGreenFlag();
}

void BeginPending() {
    constexpr struct {
        std::string_view commentary, message;
    } announcements[2][2] = {
        {{"Pending", "Full-Course Yellow Pending"},
         {"PendingFrozen", "Full-Course Yellow Pending (Track Order Frozen)"}},
        {{"PendingClosed", "Full-Course Yellow Pending: Pits Closed"},
         {"PendingFrozenClosed", "Full-Course Yellow Pending (Track Order Frozen): Pits Closed"}}};
    const SessionRules& rules = steward->rules;
    for (VehicleSlot& slot : field::Slots()) slot.scoring->cautionLaps = 0;
    safetyCar.Arm();
    trackOrder.Clear();
    if (rules.freezeOrder && game->HasAuthority()) steward->caution.frozenOrder.Freeze();
    const auto& [commentary, message] = announcements[rules.closePits][rules.freezeOrder];
    field::Announce(commentary, message);
    if (rules.closePits) ForEachAIDriver(&AIDriver::CancelPitRequest);
}

void BeginCaution() {
    if (steward->rules.closePits) {
        field::Announce("CautionClosed", "Full-Course Yellow: Pits Closed");
        ForEachAIDriver(&AIDriver::CancelPitRequest);
    } else {
        field::Announce("Caution", "Full-Course Yellow");
    }
    if (safetyCar.deployed) safetyCar.deployDistance = safetyCar.GetTrackDistance();
}

void AnnounceOpenPits(std::string_view commentary, std::string_view message) {
    const SessionRules& rules = steward->rules;
    if (rules.closePits && rules.pitsClosedLaps < SessionRules::pitsNeverReopen)
        field::Announce(commentary, message);
}

void BeginLastCautionLap(bool doubleFile) {
    safetyCar.SendToPits();
    const auto isOnLastLap = [](const VehicleSlot& slot) {
        return slot.scoring->laps >= steward->lapLimit - 1;
    };
    if (std::ranges::any_of(field::Slots(), isOnLastLap)) return;
    if (doubleFile)
        field::Announce("CautionEndDouble",
                        "Full-Course Yellow: Green Flag Next Time Around (Double File Restart)");
    else
        field::Announce("CautionEnd", "Full-Course Yellow: Green Flag Next Time Around");
}

void BeginRestart() {
    field::RemoveMessage("Cannot Wave Green Yet", true);
    if (VehicleSlot* player = field::Player())
        player->scoring->CheckFormationRules(0, FormationCheck::atGreenFlag);
    WaveGreenFlag();
    Caution::ExtraLaps& extraLaps = steward->caution.extraLaps;
    if (extraLaps == Caution::ExtraLaps::added) extraLaps = Caution::ExtraLaps::run;
    dynMan->ClearRearFlapStates();
}

}  // namespace

// --- the authority --------------------------------------------------------------------------------
void Steward::ThrowYellow(int32_t laps) {
    Expect(HoldsSteps());
    if (playerFile->Current().flagRules != FlagRules::fullCourseYellows) return;
    UpdateFullCourseYellow(true);
    // When no yellow can come now, the number of laps must not apply to a later one.
    if (laps > 1 && caution.state == YellowState::pending)
        caution.forcedLaps = std::min(laps, mostYellowLaps);
}

void Steward::UpdateFullCourseYellow(bool wanted) {
    Expect(HoldsSteps());
    if (!game->IsRaceSession() || !IsSessionUnderway() || game->GetSessionPhase() == SessionPhase::over)
        return;
    caution.frozenOrder.DropAbsent();
    const VehicleSlot* head = FindHeadOfField(caution.state);
    // After the green flag nobody joins the queue any more. When all have left it, the standings tell who
    // leads.
    if (!head && caution.state == YellowState::greenPending) head = FindHeadOfField(YellowState::none);
    if (head) AdvanceCaution(*head, wanted);
    if (caution.state >= YellowState::caution) trackOrder.Refresh();
}

void Steward::AdvanceCaution(const VehicleSlot& head, bool wanted) {
    const bool lastLapDue = GetLapsLed(head) >= caution.laps - 1;
    switch (caution.state) {
        case YellowState::none:
            if (!wanted) return;
            SortStandings();  // the frozen order begins with who leads now, not a quarter of a second ago
            PostYellowFlag(YellowState::pending, noFileChosen);
            caution.laps = 3;  // provisional: chosen when the leader joins the queue
            caution.luckyDogDone = false;
            return;
        case YellowState::pending:
            if (!head.scoring->IsFollowingSafetyCar()) return;
            caution.laps = caution.forcedLaps >= 1 ? std::exchange(caution.forcedLaps, 0) : PickYellowLaps();
            return PostYellowFlag(YellowState::caution);
        case YellowState::caution:
            if (lastLapDue || PitsClosedWindowPassed(rules.pitsClosedLaps))
                return OpenPits(head.scoring->laps);
            if (!caution.luckyDogDone && std::ranges::all_of(field::Slots(), HasTakenCaution))
                AwardLuckyDog(head.scoring->laps);
            return;
        case YellowState::pitsOpenToLeadLap:
            if (!lastLapDue && !PitsClosedWindowPassed(rules.pitsClosedLaps + 1)) return;
            PostYellowFlag(YellowState::pitsOpen);
            return ForEachAIDriver(&AIDriver::CheckPitStrategy);
        case YellowState::pitsOpen: {
            if (!lastLapDue) return;
            const int32_t lapsToGo = GetSettingOrRule(playerFile->doubleFileRestarts, "DoubleFileRestarts");
            const bool doubleFile = lapsToGo > 0 && trackOrder.SplitLapped(lapsToGo);
            trackOrder.RebuildForRestart();
            return PostYellowFlag(YellowState::lastLap, doubleFile);
        }
        case YellowState::lastLap:
            if (CanGoGreen(false)) PostYellowFlag(YellowState::greenPending);
            return;
        case YellowState::greenPending:
            if (!safetyCar.deployed && !head.scoring->IsFollowingSafetyCar())
                PostYellowFlag(YellowState::none);
            return;
    }
}

void Steward::OpenPits(int32_t leaderLaps) {
    caution.frozenOrder.entries.clear();
    if (!caution.luckyDogDone) AwardLuckyDog(leaderLaps);
    const bool leadLapFirst = caution.laps > GetRuleInt("LeadYellowLaps", 2) &&
                              leaderLaps + caution.laps < lapLimit &&
                              !PitsClosedWindowPassed(rules.pitsClosedLaps + 1);
    PostYellowFlag(leadLapFirst ? YellowState::pitsOpenToLeadLap : YellowState::pitsOpen);
    ForEachAIDriver(&AIDriver::CheckPitStrategy);
}

// The pits open as the safety car nears their entry. When it came out only just before that, it has not
// gathered the field yet, and goes round once more.
bool Steward::PitsClosedWindowPassed(int32_t laps) const {
    constexpr float beforeEntry = 100, window = 30;  // m
    constexpr float longestReach = 0.6f;             // of a lap
    if (!safetyCar.deployed) return false;
    const float mark = pitEntryDistance - beforeEntry;
    const auto beyondMark = [&](float distance) {
        return field::WithinLap(distance - mark, window - field::LapLength());
    };
    if (beyondMark(safetyCar.deployDistance) >
        -std::min(rules.pitEntryReach, longestReach * field::LapLength()))
        ++laps;
    return beyondMark(safetyCar.GetTrackDistance()) > 0 && safetyCar.lapsRun >= laps;
}

bool Steward::CanGoGreen(bool early) {
    constexpr float lastPartOfLap = 0.75f, starterLead = 275;  // share of the lap, m
    constexpr float tooLate = 1.5f, lastChance = 1.75f;        // s before the line
    constexpr float settled = 2;                               // s without a change of the order
    constexpr int32_t withheldMessage = 34;
    const float lead = early ? starterLead : 0;
    // When everybody has left the formation, the standings say who is to get the green flag.
    const VehicleSlot& head = trackOrder.SlotAtIndex(0) ? *trackOrder.SlotAtIndex(0) : GetLeader();
    const VehicleSlot* const alongside = field::Find(trackOrder.second.SlotAt(0));
    const float distance = head.scoring->lapDistance;
    if (safetyCar.deployed) return caution.holdGreen = false;

    if (distance < lastPartOfLap * field::LapLength() - lead) {
        if (caution.holdGreen && head.scoring->cautionLaps == 1) {  // the field goes round again
            field::PostDecision(SystemEvent::SafetyCarLaps);
            if (IsNetworkGame()) netComm->SendControlMessage(withheldMessage, 0);
        }
        return caution.holdGreen = false;
    }
    const auto alongsideReachesLine = [&](float seconds) {
        return alongside && ReachesLineWithin(*alongside, seconds);
    };
    if (const auto zone = FindRunningStartDistance(); zone && !ReachesLineWithin(head, lastChance)) {
        // A lapped car that runs just ahead of the leader has its last chance before his.
        const float past = field::ShorterWay(distance - *zone);
        const bool isLastChance = past > 0 && alongsideReachesLine(lastChance);
        if (past < caution.restartMargin - lead && !isLastChance) return false;
    }
    if (early) return true;
    if (ReachesLineWithin(head, tooLate) || alongsideReachesLine(tooLate)) return false;

    if (IsControlActive(CC_Framerate) && IsControlActive(CC_CPUTime))
        PostAddMessageEvent("DEV: faking a withheld green");
    else if (field::Now() - trackOrder.lastChange >= settled)
        return true;
    caution.holdGreen = true;
    return false;
}

void Steward::PostYellowFlag(int32_t state, uint8_t doubleFile) {
    field::PostDecision(SystemEvent::YellowFlag, YellowFlag{uint8_t(state), doubleFile});
    ApplyYellowFlag(state, doubleFile == 1);
}

// --- every instance -------------------------------------------------------------------------------
void Steward::ApplyYellowFlag(int32_t newState, bool doubleFile) {
    Expect(HoldsSteps());
    if (newState < YellowState::none || newState > YellowState::greenPending) return;
    AddResultsStreamEntry("Score", "", FormatText("Yellow flag state %d->%d", caution.state, newState));
    switch (newState) {
        case YellowState::none:
            EndCaution();
            break;
        case YellowState::pending:
            BeginPending();
            break;
        case YellowState::caution:
            BeginCaution();
            break;
        case YellowState::pitsOpenToLeadLap:
            AnnounceOpenPits("PitsOpenLead", "Pits Open To Lead Lap Vehicles");
            break;
        case YellowState::pitsOpen:
            AnnounceOpenPits("PitsOpen", "Pits Open");
            break;
        case YellowState::lastLap:
            BeginLastCautionLap(doubleFile);
            break;
        case YellowState::greenPending:
            BeginRestart();
            break;
    }
    caution.state = newState;
    game->SetSessionPhase(caution.IsYellowShown() ? SessionPhase::fullCourseYellow : SessionPhase::green);
    UpdateCautionLights();
}

void Steward::UpdateCautionLights() {
    lights.RequestLightState(TrackLights::cautionSignal, IsSessionUnderway() && caution.IsYellowShown());
}
