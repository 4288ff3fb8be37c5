// Giving, announcing and serving penalties. Whoever decides posts an event, and every instance changes the
// vehicle's list when that event is dispatched, so that all of them and the replay agree.
#include "racecontrol/rules/penalty.h"

#include <algorithm>

#include "foundation/text.h"
#include "game/events/eventtypes.h"
#include "game/events/raceevents.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/vehicleslot.h"
#include "hud/onscreen.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/results/results.h"
#include "racecontrol/rules/chequeredflag.h"
#include "racecontrol/rules/rules.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/sessiontypes.h"
#include "racecontrol/vehiclescoring.h"
#include "ui/options.h"

// --- the list -------------------------------------------------------------------------------------

int PenaltyList::Count(int32_t kind) const { return int(std::ranges::count(*this, kind, &Penalty::kind)); }

const Penalty* PenaltyList::Find(int32_t kind) const {
    const Penalty* const found = std::ranges::find(*this, kind, &Penalty::kind);
    return found == end() ? nullptr : found;
}

const Penalty& PenaltyList::GetNextInPits() const {
    static constexpr Penalty none;
    const Penalty* const found =
        std::ranges::find_if(*this, [](const Penalty& one) { return one.kind != longestLinePenalty; });
    return found == end() ? none : *found;
}

Penalty& PenaltyList::Add(const Penalty& penalty, bool additive) {
    if (IsEmpty() || (!additive && count < capacity)) return entries[size_t(count++)] = penalty;
    Penalty& first = entries.front();
    const int seconds = std::max<int>(penalty.seconds, Penalty::usualSeconds);
    const bool isStopGo = penalty.kind == stopGoPenalty;
    if (isStopGo == (first.kind == stopGoPenalty)) {
        first.seconds = int16_t(std::min(first.seconds + seconds, INT16_MAX));
    } else {
        first.kind = penalty.kind;
        first.seconds = isStopGo ? penalty.seconds : int16_t(seconds);
    }
    return first;
}

void PenaltyList::Remove(int32_t kind) {
    Penalty* const found = std::ranges::find(*this, kind, &Penalty::kind);
    if (found == end()) return;
    std::shift_left(found, end(), 1);
    entries[size_t(--count)] = {};
}

// --- a vehicle's penalties ------------------------------------------------------------------------

namespace {

bool IsPenaltyKind(int32_t kind) { return kind >= stopGoPenalty && kind <= longestLinePenalty; }

std::string_view GetPenaltyHeading(int32_t kind) {
    constexpr std::string_view headings[] = {
        "Stop/Go Penalty:", "Drive-Thru Penalty:", "Longest Line Penalty:"};
    return IsPenaltyKind(kind) ? headings[kind] : "ERROR!";
}

std::string DescribeList(const PenaltyList& list) {
    return FormatText("penalties=%d, 1st=%s,%ds", list.Count(),
                      VehicleScoring::GetPenaltyKindName(list.First().kind).data(), list.First().seconds);
}

void AnnounceLiveDecision(const VehicleSlot& slot, int32_t kind, std::string_view decision) {
    const std::string text = TranslateText(VehicleScoring::GetPenaltyKindName(kind)) + " " +
                             TranslateText(decision) + " " + slot.GetDriverName();
    PostAddMessageEvent(text);
    SendChatMessage(text);
}

}  // namespace

std::string_view VehicleScoring::GetPenaltyKindName(int32_t kind) {
    constexpr std::string_view names[] = {"Stop/Go", "Drive Thru", "Longest Line"};
    return IsPenaltyKind(kind) ? names[kind] : kind == noPenalty ? "None" : "Error";
}

bool VehicleScoring::RulesApply(int32_t flagRules) const {
    if (finishStatus == disqualifiedVehicle || GetFlagRules() < flagRules) return false;
    if (finishStatus == finishedVehicle) return IsQualifyingSession();
    const int32_t now = game->GetSessionPhase();
    return game->IsRunning() && (now == SessionPhase::formationLap || now == SessionPhase::green ||
                                 now == SessionPhase::fullCourseYellow || now == SessionPhase::over);
}

void VehicleScoring::ShowWarning(std::string_view text) const {
    if (IsRunning() && IsDrivenByPlayer(*slot)) TellPlayer("Warning:", text);
}

void VehicleScoring::GivePenalty(std::string_view reason, int32_t kind, int seconds, int lapsToDeduct,
                                 bool live) {
    Expect(HoldsSteps());
    if (!IsRunning()) return;
    if (!reason.empty() && IsDrivenByPlayer(*slot)) TellPlayer(GetPenaltyHeading(kind), reason);
    if (!IsPenaltyKind(kind)) return;
    field::Post(Delivery::reliable, EventCategory::misc, live ? MiscEvent::PenaltyLive : MiscEvent::Penalty,
                GivenPenalty{kind, std::clamp(seconds, 0, Penalty::mostSecondsGiven), int16_t(lapsToDeduct)},
                slot->index);
}

void VehicleScoring::ApplyPenaltyEvent(const GameEvent& event, bool live) {
    Expect(HoldsSteps());
    const auto [kind, seconds, deducted] = GivenPenalty::Read(event);
    Penalty penalty{kind, int16_t(std::clamp(GetRuleInt("LapsToServePenalty", 3), 0, INT16_MAX)),
                    int16_t(seconds)};
    if (event.payloadLength == 0 || !IsPenaltyKind(penalty.kind)) return;

    laps -= deducted;
    Penalty& entry = penalties.Add(penalty, GetRuleInt("AdditivePenalties", 0) != 0);
    AddResultsStreamEntry("Penalty", {},
                          FormatText("%s received %s penalty, %ds, %dlaps. Result: %s",
                                     slot->GetDriverName().c_str(), GetPenaltyKindName(penalty.kind).data(),
                                     penalty.seconds, deducted, DescribeList(penalties).c_str()));
    // The driver has finished. What was open at the flag has been charged there, so this later penalty is
    // charged here.
    if (game->IsRaceSession() && finishStatus == finishedVehicle) {
        ChargeUnservedPenalty(*this, penalty);
        entry.chargedSeconds += penalty.chargedSeconds;
        entry.chargedLaps += penalty.chargedLaps;
    }
    if (live) AnnounceLiveDecision(*slot, penalty.kind, "penalty assigned by live steward to:");
    slot->pitState->SetStopGoEntry(CountStopGoPenalties() > 0);
}

int VehicleScoring::RequestServePenalty(int32_t kind, bool live) {
    Expect(HoldsSteps());
    const Penalty* const penalty = penalties.Find(kind);
    if (!penalty) return 0;
    PostSlotEvent(*slot, EventCategory::misc, live ? MiscEvent::ServePenaltyLive : MiscEvent::ServePenalty, 1)
        ->Put(0, uint8_t(kind));
    return penalty->seconds;
}

void VehicleScoring::ApplyServeEvent(const GameEvent& event, bool live) {
    Expect(HoldsSteps());
    const int32_t kind = event.Get<uint8_t>(0);
    const Penalty* const penalty = penalties.Find(kind);
    if (event.payloadLength == 0 || !penalty) return;
    if (live) {  // the live steward removes the penalty, maybe after the race: its cost is given back
        finishTime -= float(penalty->chargedSeconds);
        laps += penalty->chargedLaps;
    }
    penalties.Remove(kind);
    AddResultsStreamEntry("Penalty", {},
                          FormatText("%s served 1st %s penalty, result: %s", slot->GetDriverName().c_str(),
                                     GetPenaltyKindName(kind).data(), DescribeList(penalties).c_str()));
    if (live) AnnounceLiveDecision(*slot, kind, "penalty removed by live steward from:");
    slot->pitState->SetStopGoEntry(CountStopGoPenalties() > 0);
}
