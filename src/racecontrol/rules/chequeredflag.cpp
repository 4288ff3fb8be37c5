#include "racecontrol/rules/chequeredflag.h"

#include <algorithm>

#include "ai/driver/aidriver.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/sessionchanges.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/results/results.h"
#include "racecontrol/rules/rules.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "sound/commentary.h"
#include "ui/sessionflow.h"

namespace {

// Bits of the profile's "One Lap To Go Warning".
constexpr int32_t lastLapMessage = 1, lastLapInQualifying = 4;

template <class Predicate>
bool AnyOtherVehicle(const VehicleScoring& scoring, Predicate predicate) {
    for (const VehicleSlot& rival : field::Slots()) {
        const VehicleScoring& other = *rival.scoring;
        if (&other != &scoring && predicate(other)) return true;
    }
    return false;
}

bool IsLeading(const VehicleScoring& scoring) {
    return !AnyOtherVehicle(scoring, [&](const VehicleScoring& other) {
        return other.laps >= scoring.laps && other.finishStatus != disqualifiedVehicle;
    });
}

void WarnOfLastLap(const VehicleScoring& scoring, int32_t wantedBits) {
    if (scoring.slot->IsPlayer() && (playerFile->oneLapToGoWarning & wantedBits) == wantedBits)
        field::ShowMessage("One Lap To Go");
}

// --- penalties ------------------------------------------------------------------------------------

void CountDownPenalty(VehicleScoring& scoring, Penalty& penalty) {
    if (penalty.kind == longestLinePenalty) return;
    const bool inPitLane = scoring.slot->pitState->inPitLane;
    if (penalty.lapsToServe <= 0 || (penalty.lapsToServe == 1 && !inPitLane)) {
        if (IsDrivenHere(*scoring.slot)) scoring.Disqualify("Ignored Stop/Go Penalty");
        penalty.lapsToServe = 0;
        return;
    }
    if (&penalty == &scoring.penalties.GetNextInPits()) --penalty.lapsToServe;
    if (penalty.lapsToServe != 1 || inPitLane) return;
    if (penalty.kind == driveThruPenalty) scoring.ShowWarning("One Lap To Serve Drive-Thru Penalty");
    if (penalty.kind == stopGoPenalty) scoring.ShowWarning("One Lap To Serve Stop/Go Penalty");
}

// Whether the time of the penalty would have dropped the vehicle behind one that it has lapped.
bool WouldLoseLap(const VehicleScoring& scoring, int seconds) {
    const int lastLap = scoring.laps - 1;
    const LapRecord* const own = scoring.FindLapRecord(lastLap);
    return own && AnyOtherVehicle(scoring, [&](const VehicleScoring& other) {
               if (other.laps + 2 != scoring.laps || !other.FindLapRecord(lastLap)) return false;
               float start = other.GetLapStart(lastLap - 1);
               const float earlierStart = other.GetLapStart(lastLap - 2);
               const float earlierTime = other.GetLapTime(lastLap - 2);
               if (start <= 0 && earlierStart > 0 && earlierTime > 0) start = earlierStart + earlierTime;
               return start > 0 && start <= own->start + float(seconds);
           });
}

}  // namespace

void ChargeUnservedPenalty(VehicleScoring& scoring, Penalty& penalty) {
    if (penalty.kind == longestLinePenalty) return;  // without a restart nobody can serve it
    constexpr int pitLaneSeconds = 25;
    const int seconds = penalty.seconds + pitLaneSeconds;
    const char* const driver = scoring.slot->GetDriverName().c_str();
    const bool losesLap = WouldLoseLap(scoring, seconds);
    if (losesLap) --scoring.laps;
    scoring.finishTime += float(seconds);
    penalty.chargedSeconds += seconds;
    penalty.chargedLaps += losesLap;
    AddResultsStreamEntry(
        "Penalty", {},
        losesLap
            ? FormatText("%s finished before serving penalty, subtracted 1 lap and adjusted totalET "
                         "because lapped vehicle within %d seconds was detected",
                         driver, seconds)
            : FormatText("%s finished before serving penalty, added %d seconds to totalET", driver, seconds));
}

namespace {

void ReviewPenalties(VehicleScoring& scoring) {
    const bool following = scoring.IsFollowingSafetyCar();
    for (Penalty& penalty : scoring.penalties) {
        if (!scoring.lapBeganUnderCaution && !following) CountDownPenalty(scoring, penalty);
        if (game->IsRaceSession() && scoring.finishStatus == finishedVehicle)
            ChargeUnservedPenalty(scoring, penalty);
    }
    scoring.lapBeganUnderCaution = following;
}

// --- laps that a caution adds ---------------------------------------------------------------------

// "FinishUnderCaution": 1 and 2 extend the race once, 3 and 4 as often as needed; the odd ones leave two
// laps to run, the even ones three.
int32_t CountLapsToAvoidCautionFinish(int32_t laps) {
    const int64_t lapsLeft = int64_t(steward->lapLimit) - laps;
    const int32_t rule = GetRuleInt("FinishUnderCaution", 0);
    const bool usedUp = rule <= 2 && steward->caution.extraLaps == Caution::ExtraLaps::run;
    if (lapsLeft < 1 || rule < 1 || usedUp) return 0;
    const int32_t extra = int32_t(std::max<int64_t>((rule % 2 ? 2 : 3) - lapsLeft, 0));
    if (extra == 0) return 0;
    steward->caution.extraLaps = Caution::ExtraLaps::added;
    AddResultsStreamEntry(
        "Score", {},
        FormatText("Adding %d lap(s) to avoid finishing under caution (FinishUnderCaution=%d)", extra, rule));
    return extra;
}

// True when the leader's lap behind the safety car has made the race longer.
bool ExtendRace(const VehicleScoring& leader) {
    int32_t extra = CountLapsToAvoidCautionFinish(leader.laps);
    if (extra == 0 && GetRuleInt("CountCautionLaps", 1) == 0) {
        extra = 1;
        AddResultsStreamEntry("Score", {}, "Incrementing MaxLaps because CountCautionLaps=0");
    }
    if (extra == 0 || steward->lapLimit >= noLapLimit / 2) return false;
    steward->lapLimit += extra;
    for (VehicleSlot& slot : field::Slots()) {
        const int kept = int(slot.scoring->lapRecords.size());
        if (kept < steward->lapLimit + LapRecord::spare)
            slot.scoring->lapRecords.resize(
                size_t(std::min(kept + std::max(extra, LapRecord::spare), LapRecord::mostKept)));
        slot.aiDriver->DelayPlannedStops(extra);
    }
    netComm->changes->PublishLongerRace();
    return true;
}

// --- the flag -------------------------------------------------------------------------------------

// The others race on until the leader has come round, but not for ever.
bool IsOutOfTime(VehicleScoring& scoring, float crossingTime) {
    if (crossingTime < steward->times.phaseEnd) return false;
    return IsLeading(scoring) || ++scoring.lapsAfterTime >= GetRuleInt("TimedRaceNonLeaderLaps", 2);
}

void TakeChequeredFlag(VehicleScoring& scoring, float crossingTime) {
    scoring.SetFinished();
    scoring.finishTime = crossingTime - steward->times.phaseStart;
    if (game->GetSessionPhase() != SessionPhase::over) game->SetSessionPhase(SessionPhase::over);
    OnPlayerFinished(*scoring.slot);
}

// Over a network a crossing may be reported after later ones. Vehicles that have come round since the flag
// have taken it too: with one more lap they would pass all that were as far behind as they.
void FlagVehiclesSince(float flagTime) {
    constexpr float longestDelay = 20;  // s; what is older comes from a wrong clock
    if (field::Now() - flagTime > longestDelay) return;
    for (VehicleSlot& slot : field::Slots()) {
        VehicleScoring& scoring = *slot.scoring;
        const bool cameRound = scoring.laps > 0 && float(scoring.lapStart) > flagTime;
        if (!slot.inSession || !scoring.IsRunning() || !cameRound) continue;
        TakeChequeredFlag(scoring, float(scoring.lapStart));
        for (Penalty& penalty : scoring.penalties) ChargeUnservedPenalty(scoring, penalty);
    }
}

void RaceOn(VehicleScoring& scoring) {
    OnLapCompleted(*scoring.slot);
    TriggerLaptimeCommentary(*scoring.slot);
    const bool extended = scoring.IsFollowingSafetyCar() && IsLeading(scoring) && ExtendRace(scoring);
    if (!extended && steward->lapLimit == scoring.laps + 1) WarnOfLastLap(scoring, lastLapMessage);
}

}  // namespace

void JudgeRaceLap(VehicleScoring& scoring, float crossingTime) {
    if (game->GetSessionPhase() == SessionPhase::over) {
        TakeChequeredFlag(scoring, crossingTime);
    } else if (IsOutOfTime(scoring, crossingTime) || scoring.laps >= steward->lapLimit) {
        TakeChequeredFlag(scoring, crossingTime);
        AddResultsStreamEntry(
            "Score", {},
            FormatText("Checkered for %s, laps=%d/%d, endET=%f/%f, crossedAfterTime=%d",
                       scoring.slot->GetDriverName().c_str(), scoring.laps, steward->lapLimit,
                       double(crossingTime), double(steward->times.phaseEnd), scoring.lapsAfterTime));
        FlagVehiclesSince(crossingTime);
    } else {
        RaceOn(scoring);
    }
    ReviewPenalties(scoring);
}

void JudgePracticeLap(VehicleScoring& scoring, float crossingTime) {
    VehicleSlot& slot = *scoring.slot;
    if (scoring.finishStatus == finishedVehicle) {
        if (IsQualifyingSession() && scoring.laps > steward->lapLimit && playerFile->noAIControl &&
            IsDrivenHere(slot))
            scoring.Disqualify(FormatText("%d %s", scoring.laps, TranslateText("Laps").c_str()));
        return;
    }
    ReviewPenalties(scoring);
    if (scoring.lapTiming == lapTimed) {
        TriggerLaptimeCommentary(slot);
        if (IsQualifyingSession() && steward->rules.parcFerme > 0 && slot.IsPlayer() && IsDrivenHere(slot))
            netComm->SendParcFerme(slot);
    }
    // The last lap that is allowed is the one back to the pits.
    const bool timeIsUp = crossingTime >= steward->times.phaseEnd;
    if (timeIsUp || scoring.laps >= steward->lapLimit) scoring.SetFinished();
    if (timeIsUp || scoring.laps >= steward->lapLimit - 1) {
        if (IsQualifyingSession() && &slot == dynMan->GetViewedSlot()) ScheduleLeave();
    } else if (scoring.laps == steward->lapLimit - 2) {
        WarnOfLastLap(scoring, lastLapMessage | lastLapInQualifying);
    }
}
