// The pass that watches the player's driving fifty times a second.
#include "racecontrol/rules/drivingchecks.h"

#include "ai/editor/waypointeditor.h"
#include "game/game.h"
#include "game/physicsthread.h"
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

// The waypoint by which the player is judged; none in the waypoint editor, where nothing is checked.
const Waypoint* FindCheckedWaypoint(const VehicleScoring& scoring) {
    return waypointEditor->IsActive() ? nullptr : scoring.slot->vehicle->GetNearestWaypoint();
}

}  // namespace

void VehicleScoring::CheckTrackLimits() {
    Expect(HoldsSteps());
    const std::optional<float> wallPush = std::exchange(wallRiding.push, {});
    const Waypoint* const waypoint = FindCheckedWaypoint(*this);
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

// Without these checks a cut that the player has begun would last until he drives again, and he would be
// judged by where the AI has brought the car.
void CheckWhatPlayerBegan(VehicleScoring& scoring) {
    const Waypoint* const waypoint = FindCheckedWaypoint(scoring);
    if (!waypoint) return;
    scoring.wrongWayDistance = scoring.wallRiding.continuous = 0;  // else the AI's laps might not count
    scoring.MeasurePitSpeeding(0);  // the player's speeding is judged when the car leaves the lane
    if (scoring.conduct.suspect != ConductWatch::nobody && scoring.RulesApply(FlagRules::penalties))
        scoring.CheckUnsportsmanlike(field::Now());
    if (scoring.cut.cutting) CheckCutting(scoring, *waypoint);
    if (AreFormationRulesInForce(scoring))
        scoring.CheckFormationRules(VehicleScoring::checkInterval, FormationCheck::periodic);
}
