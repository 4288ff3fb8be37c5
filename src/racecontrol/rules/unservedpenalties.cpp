// Penalties that wait to be served: the laps that are left for it, and what they cost at the flag.
#include "foundation/text.h"
#include "game/game.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/results/results.h"
#include "racecontrol/rules/chequeredflag.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/vehiclescoring.h"

namespace {

// Takes one step towards the deadline. With 3 laps left, the first call leaves 2, the second
// leaves 1 and warns, and the third asks for disqualification if the vehicle is outside the pit
// lane.
void CountDownPenalty(VehicleScoring& scoring, Penalty& penalty) {
    if (penalty.kind == longestLinePenalty) return;
    const bool inPitLane = scoring.slot->pitState->inPitLane;
    // In the pit lane the last lap is not yet held against the driver, who may be about to serve.
    // It can still count down to 0, and the next call then applies wherever he is.
    if (penalty.lapsToServe <= 0 || (penalty.lapsToServe == 1 && !inPitLane)) {
        if (IsDrivenHere(*scoring.slot)) scoring.Disqualify("Ignored Stop/Go Penalty");
        penalty.lapsToServe = 0;
        return;
    }
    // Compared by address: only the penalty that is next to be served loses a lap, so several
    // penalties do not run out together.
    if (&penalty == &scoring.penalties.GetNextInPits()) --penalty.lapsToServe;
    if (penalty.lapsToServe != 1 || inPitLane) return;
    if (penalty.kind == driveThruPenalty) scoring.ShowWarning("One Lap To Serve Drive-Thru Penalty");
    if (penalty.kind == stopGoPenalty) scoring.ShowWarning("One Lap To Serve Stop/Go Penalty");
}

// Whether the time of the penalty would have dropped the vehicle behind one that it has lapped.
bool WouldLoseLap(const VehicleScoring& scoring, int seconds) {
    // With 20 laps done, this looks for a rival with 18. If own lap 19 began at 1000 s and 40 s
    // are charged, a rival whose lap 18 began at 1030 s costs the lap; one at 1050 s does not.
    const int lastLap = scoring.laps - 1;
    const LapRecord* const own = scoring.FindLapRecord(lastLap);
    return own && AnyOtherVehicle(scoring, [&](const VehicleScoring& other) {
               if (other.laps + 2 != scoring.laps || !other.FindLapRecord(lastLap)) return false;
               float start = other.GetLapStart(lastLap - 1);
               const float earlierStart = other.GetLapStart(lastLap - 2);
               const float earlierTime = other.GetLapTime(lastLap - 2);
               // Without a start time for that lap, it is worked out as the start of the lap
               // before plus that lap's time.
               if (start <= 0 && earlierStart > 0 && earlierTime > 0) start = earlierStart + earlierTime;
               return start > 0 && start <= own->start + float(seconds);
           });
}

// Tells the player why he drops behind cars that he has beaten to the line. For several penalties he is told
// the sum.
void TellOfCharge(const VehicleScoring& scoring, const Penalty& charged, int seconds) {
    int total = charged.chargedSeconds;
    for (const Penalty& other : scoring.penalties)
        if (&other != &charged) total += other.chargedSeconds;
    const auto text = [](int sum) { return FormatText("Penalty Not Served: %d Seconds Added", sum); };
    // The new charge is already in `total`, so subtracting it rebuilds the text of the previous
    // sum, which must match exactly to be removed.
    field::RemoveMessage(text(total - seconds));
    field::ShowMessage(text(total));
}

}  // namespace

void ChargeUnservedPenalty(VehicleScoring& scoring, Penalty& penalty) {
    if (penalty.kind == longestLinePenalty) return;  // without a restart nobody can serve it
    constexpr int pitLaneSeconds = 25;
    const int seconds = penalty.seconds + pitLaneSeconds;
    const char* const driver = scoring.slot->GetDriverName().c_str();
    // This has to be settled before `laps` is lowered, because the search for rivals depends on
    // it. With several penalties, each later one is judged with the laps already taken off.
    const bool losesLap = WouldLoseLap(scoring, seconds);
    if (losesLap) --scoring.laps;
    scoring.finishTime += float(seconds);
    // The penalty keeps what it has cost in seconds and laps; `TellOfCharge` relies on this being
    // booked first. A penalty of 10 s costs 35 s here.
    penalty.chargedSeconds += seconds;
    penalty.chargedLaps += losesLap;
    if (scoring.slot->IsPlayer()) TellOfCharge(scoring, penalty, seconds);
    AddResultsStreamEntry(
        "Penalty", {},
        losesLap
            ? FormatText("%s finished before serving penalty, subtracted 1 lap and adjusted totalET "
                         "because lapped vehicle within %d seconds was detected",
                         driver, seconds)
            : FormatText("%s finished before serving penalty, added %d seconds to totalET", driver, seconds));
}

void ReviewPenalties(VehicleScoring& scoring) {
    const bool following = scoring.IsFollowingSafetyCar();
    for (Penalty& penalty : scoring.penalties) {
        // A lap that begins or ends behind the safety car does not count towards the deadline. The
        // countdown comes before the charge, so a vehicle that it disqualifies no longer has the
        // finished status and is not charged as well.
        if (!scoring.lapBeganUnderCaution && !following) CountDownPenalty(scoring, penalty);
        if (game->IsRaceSession() && scoring.finishStatus == finishedVehicle)
            ChargeUnservedPenalty(scoring, penalty);
    }
    // Set after the loop, so that all penalties are reviewed against the same earlier value.
    scoring.lapBeganUnderCaution = following;
}
