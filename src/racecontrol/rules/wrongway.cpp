// The wrong way: a player who drives against the direction of the race is warned, and then disqualified.
#include "racecontrol/rules/drivingchecks.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

void CheckWrongWay(VehicleScoring& scoring, const Waypoint& waypoint) {
    if (waypoint.IsChainEnd()) return;
    const Vec3 forward = (waypoint.next->position - waypoint.position).Normalized();
    const float speed = Dot(scoring.slot->vehicle->velocity, forward);
    const float before = scoring.wrongWayDistance;
    const float distance = scoring.wrongWayDistance =
        speed < 0 ? before - speed * VehicleScoring::checkInterval : 0;
    if (distance > VehicleScoring::wrongWayNoticed && before <= VehicleScoring::wrongWayNoticed)
        field::ShowMessage("Wrong Way");

    constexpr float farthest = 96;  // m
    constexpr int32_t lastSector = 2;
    const bool celebrating =
        game->IsRaceSession() && scoring.finishStatus == finishedVehicle && waypoint.sectorId != lastSector;
    if (distance > farthest && GetFlagRules() != FlagRules::none && !celebrating)
        scoring.Disqualify("Wrong Way");
}
