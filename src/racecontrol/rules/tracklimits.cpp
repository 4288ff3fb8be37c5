// The pass that watches the player's driving fifty times a second: walls, cuts, direction, lights and
// contacts with other vehicles.
#include <algorithm>
#include <cmath>

#include "ai/editor/waypointeditor.h"
#include "ai/path/aidatabase.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "input/hwinput.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"
#include "world/weather/weather.h"

namespace {

constexpr float step = VehicleScoring::checkInterval;

// --- walls ----------------------------------------------------------------------------------------

void CheckWallRiding(VehicleScoring& scoring, const Waypoint& waypoint, std::optional<float> push) {
    constexpr float slowest = 15;           // m/s
    constexpr float straightest = 0.0002f;  // 1/m
    WallRidingWatch& watch = scoring.wallRiding;
    if (!push || -scoring.slot->vehicle->localVelocity.z <= slowest ||
        std::abs(waypoint.lines.front().turnCurvature) <= straightest) {
        watch.continuous = 0;
        return;
    }
    const float gain = std::sqrt(std::max(*push, 0.f)) * step;
    watch.continuous += gain;
    watch.thisLap += gain;
    if (watch.continuous <= steward->rules.wallRidingContinuous &&
        watch.thisLap <= steward->rules.wallRidingCumulative)
        return;

    watch.continuous = watch.thisLap = 0;
    if (game->IsRaceSession()) {
        if (std::exchange(watch.warned, true))
            scoring.GivePenalty("Riding Wall", stopGoPenalty, Penalty::usualSeconds);
        else
            scoring.ShowWarning("Riding Wall");
    } else if (IsQualifyingSession() && scoring.lapTiming == lapTimed) {
        scoring.lapTiming = lapInvalid;
        field::ShowMessage("Lap Time Will Not Count: Riding Wall");
    }
}

// --- cuts -----------------------------------------------------------------------------------------

// Places and time won by the cut that ends; a spin or a crooked return count against it.
float GetCutAdvantage(const VehicleScoring& scoring, const Waypoint& waypoint) {
    constexpr float perPlace = 0.725f, perSecond = 0.675f, perPace = 0.375f, freePace = 0.9f;
    const CutWatch& cut = scoring.cut;
    Vehicle& vehicle = *scoring.slot->vehicle;
    float gain = game->IsRaceSession() ? float(std::max(cut.place - scoring.place, 0)) * perPlace : 0;
    if (cut.branch == Waypoint::mainPath && waypoint.branchId == Waypoint::mainPath) {
        const float covered = vehicle.GetLapTimeAtPosition() - cut.referenceTime +
                              float(scoring.laps - cut.laps) * aiDatabase->lapTimeEstimate;
        gain +=
            (covered - cut.duration) * perSecond + std::max(covered / cut.duration - freePace, 0.f) * perPace;
    }
    return Dot(vehicle.velocity.Normalized(), waypoint.lines.front().direction) - 1 + cut.leastHeading + gain;
}

void JudgeCut(VehicleScoring& scoring, float advantage) {
    constexpr float tolerated = 1.75f, blatant = 2.75f;
    constexpr int32_t warningsGiven = 2;
    if (advantage <= tolerated) return;
    if (game->IsRaceSession() && (scoring.cut.count >= warningsGiven || advantage > blatant))
        scoring.GivePenalty("Cut Track", stopGoPenalty, Penalty::usualSeconds);
    else
        scoring.ShowWarning("Cut Track");
    ++scoring.cut.count;
    if (scoring.lapTiming == lapNotTimed) return;
    scoring.lapTiming = lapInvalid;
    if (!game->IsRaceSession()) field::ShowMessage("Lap Will Not Count");
}

void CheckCutting(VehicleScoring& scoring, const Waypoint& waypoint) {
    constexpr float beginsBeyond = 2.5f, endsWithin = 1;  // m
    CutWatch& cut = scoring.cut;
    Vehicle& vehicle = *scoring.slot->vehicle;
    const float outside = GetDistanceOutsideTrack(waypoint, vehicle.position);
    if (!scoring.RulesApply(FlagRules::penalties) || scoring.IsFollowingSafetyCar()) {
        cut.cutting = false;
    } else if (cut.cutting) {
        cut.leastHeading = std::min(cut.leastHeading, vehicle.GetHeadingCosine());
        cut.duration += step;
        cut.cutting = outside >= endsWithin;
        if (!cut.cutting) JudgeCut(scoring, GetCutAdvantage(scoring, waypoint));
    } else if (outside > beginsBeyond) {
        cut = {.cutting = true,
               .count = cut.count,
               .laps = scoring.laps,
               .place = scoring.place,
               .branch = waypoint.branchId,
               .referenceTime = vehicle.GetLapTimeAtPosition(),
               .leastHeading = vehicle.GetHeadingCosine()};
    }
}

// --- direction and lights -------------------------------------------------------------------------

void CheckDirection(VehicleScoring& scoring, const Waypoint& waypoint) {
    if (waypoint.IsChainEnd()) return;
    const Vec3 forward = (waypoint.next->position - waypoint.position).Normalized();
    const float speed = Dot(scoring.slot->vehicle->velocity, forward);
    const float before = scoring.wrongWayDistance;
    const float distance = scoring.wrongWayDistance = speed < 0 ? before - speed * step : 0;
    if (distance > VehicleScoring::wrongWayNoticed && before <= VehicleScoring::wrongWayNoticed)
        field::ShowMessage("Wrong Way");

    constexpr float farthest = 96;  // m
    constexpr int32_t lastSector = 2;
    const bool celebrating =
        game->IsRaceSession() && scoring.finishStatus == finishedVehicle && waypoint.sectorId != lastSector;
    if (distance > farthest && GetFlagRules() != FlagRules::none && !celebrating)
        scoring.Disqualify("Wrong Way");
}

bool IsDrivingInTheDark(Vehicle& vehicle, const Waypoint& waypoint) {
    constexpr float dusk = 0.05f;  // of the light level, between lights on and lights required
    if (vehicle.headlightsOn || !steward->rules.headlightsRequired ||
        GetAmbientLightLevel() >= GetNightLightThreshold() - dusk)
        return false;
    const float offset = Dot(vehicle.position - waypoint.position, waypoint.perpendicular);
    const float halfWidth = (vehicle.extents.left + vehicle.extents.right) / 2;
    return offset > -waypoint.roadLeft - halfWidth && offset < waypoint.roadRight + halfWidth &&
           !vehicle.IsInGarage();
}

void CheckHeadlights(VehicleScoring& scoring, const Waypoint& waypoint) {
    constexpr std::string_view required = "Headlights Are Now Required", hint = "Turn On Headlights:";
    constexpr float longestInTheDark = 15, forgiven = 2;  // s
    HeadlightWatch& watch = scoring.headlights;
    Vehicle& vehicle = *scoring.slot->vehicle;
    const bool wasWarned = std::exchange(watch.warned, false);
    if (!IsDrivingInTheDark(vehicle, waypoint)) return;
    if (!IsControlAssigned(CC_Headlights)) {  // the driver has no switch for them
        vehicle.headlightsOn = true;
        return;
    }
    if (scoring.finishStatus == disqualifiedVehicle) return;

    watch.timer += step;
    if (watch.timer > longestInTheDark) {
        if (watch.message.IsShown()) field::RemoveMessage(hint, true);
        watch.message.TakeBack(required);
        if (GetFlagRules() != FlagRules::none) scoring.Disqualify("Driving In Dark Without Headlights");
        return;
    }
    if (!wasWarned) watch.timer = std::max(watch.timer - forgiven, 0.f);
    watch.warned = true;
    if (!watch.message.TakeTurn()) return;
    field::ShowMessage(required);
    PostAddMessageEvent(TranslateText(hint) + " " + TranslateText(GetControlDescription(CC_Headlights)));
}

bool AreFormationRulesInForce(const VehicleScoring& scoring) {
    if (steward->caution.state >= YellowState::caution && scoring.RulesApply(FlagRules::fullCourseYellows))
        return scoring.IsFollowingSafetyCar() && trackOrder.Contains(*scoring.slot);
    if (GetFlagRules() == FlagRules::none) return false;
    const int32_t phase = game->GetSessionPhase();
    if (phase == SessionPhase::formationLap) return steward->startType == StartType::rolling;
    return IsSessionUnderway() && phase != SessionPhase::over && scoring.laps == 0 &&
           scoring.phase == RacePhase::started;
}

}  // namespace

void VehicleScoring::CheckTrackLimits() {
    const std::optional<float> wallPush = std::exchange(wallRiding.push, {});
    const Waypoint* const waypoint =
        waypointEditor->IsActive() ? nullptr : slot->vehicle->GetNearestWaypoint();
    if (!waypoint) return;
    MeasurePitSpeeding(step);
    if (RulesApply(FlagRules::penalties)) {
        CheckWallRiding(*this, *waypoint, wallPush);
        if (conduct.suspect != ConductWatch::nobody) CheckUnsportsmanlike(field::Now());
    }
    CheckCutting(*this, *waypoint);
    CheckDirection(*this, *waypoint);
    CheckHeadlights(*this, *waypoint);
    if (AreFormationRulesInForce(*this)) CheckFormationRules(step, FormationCheck::periodic);
}
