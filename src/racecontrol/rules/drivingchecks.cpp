// The pass that watches the player's driving fifty times a second.
#include "racecontrol/rules/drivingchecks.h"

#include "ai/editor/waypointeditor.h"
#include "game/game.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

namespace {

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
    MeasurePitSpeeding(checkInterval);
    if (RulesApply(FlagRules::penalties)) {
        CheckWallRiding(*this, *waypoint, wallPush);
        if (conduct.suspect != ConductWatch::nobody) CheckUnsportsmanlike(field::Now());
    }
    CheckCutting(*this, *waypoint);
    CheckWrongWay(*this, *waypoint);
    CheckHeadlights(*this, *waypoint);
    if (AreFormationRulesInForce(*this)) CheckFormationRules(checkInterval, FormationCheck::periodic);
}
