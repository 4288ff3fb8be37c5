// Blue flags: for a vehicle that is about to be lapped in a race, and elsewhere for one that is in the way of
// a timed lap.
#include <cmath>

#include "ai/path/waypoint.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

namespace {

constexpr int32_t shownOnly = 1;  // value of the rule: blue flags are never enforced

bool CanBeFlagged(const VehicleSlot& slot, const Waypoint* waypoint) {
    constexpr float farthestOutside = 8, slowest = 1;  // m, m/s
    return waypoint && !slot.pitState->inPitLane && game->GetSessionPhase() == SessionPhase::green &&
           steward->rules.blueFlags != 0 && !steward->rules.privateSession &&
           GetDistanceOutsideTrack(*waypoint, slot.vehicle->position) < farthestOutside &&
           GetVehicleSpeed(*slot.vehicle) > slowest;
}

// The flag is shown when the vehicle behind is nearer than this, in s.
float GetTimeWindow() {
    const int32_t strictness = steward->rules.blueFlags;
    const float window = strictness == shownOnly ? 0.5f : 0.1f + 0.2f * float(strictness - 1);
    return IsQualifyingSession() ? 2 * window : window;
}

bool HasRightOfWay(const VehicleScoring& chaser, const VehicleScoring& scoring, const Waypoint& waypoint) {
    if (game->IsRaceSession())
        return chaser.place < scoring.place &&
               (chaser.laps > scoring.laps || chaser.sector != scoring.sector);
    constexpr float crawling = 0.4f;  // of the usual speed; such a vehicle is passed anyway
    return scoring.lapTiming != lapTimed && chaser.lapTiming == lapTimed &&
           GetVehicleSpeed(*scoring.slot->vehicle) > crawling * waypoint.speed;
}

bool IsPositionCurrent(const VehicleSlot& slot) {
    constexpr float oldest = 1;  // s
    return slot.GetControlMode() != remoteVehicle || field::Now() - GetPositionTime(slot) <= oldest;
}

// The nearest vehicle behind that has to be let by. Limits are wider for a flag that is out already, so that
// it does not flicker.
const VehicleSlot* FindChaser(VehicleScoring& scoring, const Waypoint& waypoint, bool flagged) {
    constexpr float slowestChaser = 5;  // m/s
    const float margin = 0.1f * GetTimeWindow();
    const float window = GetTimeWindow() + (flagged ? margin : 0), radius = flagged ? 105 : 100;
    const Vehicle& vehicle = *scoring.slot->vehicle;
    const float speed = GetVehicleSpeed(vehicle);

    const VehicleSlot* nearest = nullptr;
    float nearestGap = radius;
    for (const VehicleSlot& other : field::Slots()) {
        const Vec3 offset = other.vehicle->position - vehicle.position;
        if (&other == scoring.slot || offset.x * offset.x + offset.z * offset.z > radius * radius) continue;
        float gap = scoring.lapDistance - other.scoring->lapDistance;
        gap += (gap < 0 ? field::LapLength() : 0) - (vehicle.extents.front + vehicle.extents.rear);

        // A vehicle that was far behind on the lap a moment ago has not caught up: it has just been passed.
        auto farAway = scoring.blueFlag.farAway[size_t(other.index)];
        if (gap >= radius) farAway = true;
        const float otherSpeed = GetVehicleSpeed(*other.vehicle);
        if (gap >= radius || other.pitState->inPitLane || otherSpeed < slowestChaser) continue;
        const float timeGap = gap / ((speed + otherSpeed) / 2);
        if (timeGap > window + margin) farAway = false;
        if (timeGap <= window && gap < nearestGap && (flagged || !farAway) && IsPositionCurrent(other) &&
            HasRightOfWay(*other.scoring, scoring, waypoint)) {
            nearest = &other;
            nearestGap = gap;
        }
    }
    return nearest;
}

void EnforceBlueFlag(VehicleScoring& scoring) {
    constexpr float warnAfter = 18, penalizeAfter = 30;  // s
    float& timer = scoring.blueFlag.timer;
    const float before = timer;
    timer += VehicleScoring::checkInterval;
    if (GetFlagRules() == FlagRules::none || steward->rules.blueFlags <= shownOnly) return;
    if (timer > penalizeAfter) {
        scoring.GivePenalty("Ignored Blue Flags", driveThruPenalty, Penalty::usualSeconds);
        timer = 0;
    } else if (timer > warnAfter && before <= warnAfter) {
        field::ShowMessage("Blue Flag Warning: Move over soon or be penalized");
    }
}

}  // namespace

void VehicleScoring::CheckBlueFlags() {
    Expect(HoldsSteps());
    const bool wasShown = blueFlag.shown;
    const Waypoint* const waypoint = slot->vehicle->GetNearestWaypoint();
    const VehicleSlot* chaser = nullptr;
    if (CanBeFlagged(*slot, waypoint))
        chaser = FindChaser(*this, *waypoint, wasShown);
    else
        blueFlag.farAway.reset();

    blueFlag.shown = chaser != nullptr;
    const bool sameChaser = chaser && std::exchange(blueFlag.flaggedBy, chaser->index) == chaser->index;
    if (sameChaser && IsDrivenByPlayer(*slot) && game->IsRaceSession())
        EnforceBlueFlag(*this);
    else
        blueFlag.timer = 0;
}
