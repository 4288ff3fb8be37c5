#include "racecontrol/rules/chequeredflag.h"

#include <algorithm>

#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/results/results.h"
#include "racecontrol/rules/rules.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "sound/commentary.h"
#include "ui/sessionflow.h"

namespace {

// Laps that a driver gains on the safety car are taken off again when the caution ends. So they must neither
// end the race nor make it longer for the others.
bool HasLappedSafetyCar(const VehicleScoring& scoring) {
    return scoring.IsFollowingSafetyCar() && scoring.GetFollowDistance() < -0.5f * field::LapLength();
}

bool IsLeading(const VehicleScoring& scoring) {
    return !HasLappedSafetyCar(scoring) && !AnyOtherVehicle(scoring, [&](const VehicleScoring& other) {
        return other.laps >= scoring.laps && other.finishStatus != disqualifiedVehicle &&
               !HasLappedSafetyCar(other);
    });
}

// Whether a race by time ends for a vehicle that crosses the line now. When the time is up the others race on
// until the leader has come round, but not for ever.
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

// Over a network the winner's crossing may be reported after later ones. Vehicles that have crossed the line
// after him have then taken the flag, too. If they raced on, they would gain a lap on others that were as far
// behind.
void FlagVehiclesSince(float flagTime) {
    constexpr float longestDelay = 20;  // s; a flag that is older comes from a wrong clock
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
    if (!extended && steward->lapLimit == scoring.laps + 1) WarnOfLastLap(scoring);
}

}  // namespace

void JudgeRaceLap(VehicleScoring& scoring, float crossingTime) {
    if (game->GetSessionPhase() == SessionPhase::over) {
        TakeChequeredFlag(scoring, crossingTime);
    } else if (HasLappedSafetyCar(scoring)) {
        RaceOn(scoring);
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
    const bool timeIsUp = crossingTime >= steward->times.phaseEnd;
    if (timeIsUp || scoring.laps >= steward->lapLimit) scoring.SetFinished();
    // The last lap that is allowed is the one back to the pits, so driving ends before it.
    if (timeIsUp || scoring.laps >= steward->lapLimit - 1) {
        if (IsQualifyingSession() && &slot == dynMan->GetViewedSlot()) ScheduleLeave();
    } else if (scoring.laps == steward->lapLimit - 2) {
        WarnOfLastLap(scoring);
    }
}

void VehicleScoring::SetFinished() {
    Expect(HoldsSteps());
    if (finishStatus == disqualifiedVehicle) return;
    if (slot->IsPlayer() && IsDrivenHere(*slot)) {  // not for a driver with whom the player rides along
        if (IsFollowingSafetyCar()) CheckFormationRules(0, FormationCheck::beforeFinish);
        JudgePitSpeeding();
    }
    // The checks above may have disqualified the vehicle.
    if (finishStatus != disqualifiedVehicle) finishStatus = finishedVehicle;
}
