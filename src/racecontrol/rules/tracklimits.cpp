// Cutting the track: how much a driver has won by it, and what it costs him.
#include <algorithm>

#include "ai/path/aidatabase.h"
#include "game/dynman.h"
#include "game/game.h"
#include "racecontrol/rules/drivingchecks.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

namespace {

constexpr float step = VehicleScoring::checkInterval;

// Places and time won by the cut that ends; a spin or a crooked return count against it.
float GetCutAdvantage(const VehicleScoring& scoring, const Waypoint& waypoint) {
    // An example outside a race: 6 s of the reference lap covered in 4 s gives 2 * 0.675 for time
    // and (1.5 - 0.9) * 0.375 for pace, 1.575 in all. A straight drive and return add 1, which
    // makes 2.575.
    constexpr float perPlace = 0.725f, perSecond = 0.675f, perPace = 0.375f, freePace = 0.9f;
    const CutWatch& cut = scoring.cut;
    Vehicle& vehicle = *scoring.slot->vehicle;
    float gain = game->IsRaceSession() ? float(std::max(cut.place - scoring.place, 0)) * perPlace : 0;
    if (cut.branch == Waypoint::mainPath && waypoint.branchId == Waypoint::mainPath) {
        // When the cut spans the start line, the position time falls back and the lap estimate
        // makes up for it: from 88 s to 2 s with an estimate of 90 s is 4 s.
        const float covered = vehicle.GetLapTimeAtPosition() - cut.referenceTime +
                              float(scoring.laps - cut.laps) * aiDatabase->lapTimeEstimate;
        // `CheckCutting` adds a step to the duration before it has a cut judged, so the division
        // does not meet zero.
        gain +=
            (covered - cut.duration) * perSecond + std::max(covered / cut.duration - freePace, 0.f) * perPace;
    }
    return Dot(vehicle.velocity.Normalized(), waypoint.lines.front().direction) - 1 + cut.leastHeading + gain;
}

void JudgeCut(VehicleScoring& scoring, float advantage) {
    constexpr float tolerated = 1.75f, blatant = 2.75f;
    constexpr int32_t warningsGiven = 2;
    if (advantage <= tolerated) return;
    // The count does not yet include this cut. In a race the first two bring warnings unless the
    // advantage is above 2.75, and the third brings a penalty. Other sessions give warnings only.
    if (game->IsRaceSession() && (scoring.cut.count >= warningsGiven || advantage > blatant))
        scoring.GivePenalty("Cut Track", stopGoPenalty, Penalty::usualSeconds);
    else
        scoring.ShowWarning("Cut Track");
    ++scoring.cut.count;
    if (scoring.lapTiming == lapNotTimed) return;
    scoring.lapTiming = lapInvalid;
    if (!game->IsRaceSession()) field::ShowMessage("Lap Will Not Count");
}

}  // namespace

void CheckCutting(VehicleScoring& scoring, const Waypoint& waypoint) {
    // The gap between the two distances keeps a car that wavers around one edge from starting a
    // new cut with each wobble.
    constexpr float beginsBeyond = 2.5f, endsWithin = 1;  // m
    CutWatch& cut = scoring.cut;
    Vehicle& vehicle = *scoring.slot->vehicle;
    const float outside = GetDistanceOutsideTrack(waypoint, vehicle.position);
    if (!scoring.RulesApply(FlagRules::penalties) || scoring.IsFollowingSafetyCar()) {
        // A cut under way is dropped without being judged.
        cut.cutting = false;
    } else if (cut.cutting) {
        cut.leastHeading = std::min(cut.leastHeading, vehicle.GetHeadingCosine());
        cut.duration += step;
        cut.cutting = outside >= endsWithin;
        if (!cut.cutting) JudgeCut(scoring, GetCutAdvantage(scoring, waypoint));
    } else if (outside > beginsBeyond) {
        // Fields not named here return to their defaults, which clears the duration; the session's
        // count has to be carried over by hand.
        cut = {.cutting = true,
               .count = cut.count,
               .laps = scoring.laps,
               .place = scoring.place,
               .branch = waypoint.branchId,
               .referenceTime = vehicle.GetLapTimeAtPosition(),
               .leastHeading = vehicle.GetHeadingCosine()};
    }
}
