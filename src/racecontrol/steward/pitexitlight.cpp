// The light at the pit exit: it opens once the field has passed, and warns of vehicles that come along the
// track.
#include "racecontrol/steward/pitexitlight.h"

#include <algorithm>

#include "game/events/raceevents.h"
#include "game/physicsthread.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "vehicle/vehicle.h"

namespace {

bool IsApproachingPitExit(const VehicleSlot& slot) {
    constexpr float warning = 5;  // s
    const Waypoint* waypoint = slot.vehicle->GetNearestWaypoint();
    if (!waypoint || waypoint->branchId != Waypoint::mainPath) return false;
    const double ahead = field::WithinLap(steward->lights.pitExitDistance - slot.scoring->lapDistance);
    return ahead < warning * GetVehicleSpeed(*slot.vehicle);
}

bool HasYetToPassPitExit(const VehicleSlot& slot) {
    const VehicleScoring& score = *slot.scoring;
    if (field::IsInPitLane(slot) || !score.IsRunning() || score.laps > 0) return false;
    const bool started = score.lapTiming != lapNotTimed;
    return !started || (score.sector == 0 && score.lapDistance <= steward->lights.pitExitDistance);
}

// Once the leader has completed a lap, a vehicle that has yet to pass the exit has stopped, or sits idle on
// the grid. Nobody waits for that.
bool HasFieldPassedPitExit() {
    return steward->GetLeaderLaps() > 0 || std::ranges::none_of(field::Slots(), HasYetToPassPitExit);
}

}  // namespace

void WatchPitExit() {
    const bool approaching = std::ranges::any_of(field::Slots(), IsApproachingPitExit);
    const bool scheduled = steward->times.pitExitOpening != neverTime;
    const bool racing =
        game->IsRaceSession() && IsSessionUnderway() && game->GetSessionPhase() != SessionPhase::over;
    const bool open = scheduled || (racing && HasFieldPassedPitExit());
    if (approaching == steward->lights.vehicleAtPitExit && open == scheduled) return;
    field::PostDecision(SystemEvent::PitExitLight, PitExitLight{approaching, open});
}

void Steward::ApplyPitExitLight(const GameEvent& event) {
    Expect(HoldsSteps());
    constexpr float delay = 0.3f;  // s, so that the light opens for everybody at once
    const auto [approaching, open] = PitExitLight::Read(event);
    lights.vehicleAtPitExit = approaching;
    if (open) times.pitExitOpening = std::min(times.pitExitOpening, event.time + delay);
}

std::optional<Vec3> Steward::GetClosedPitExit() const {
    if (lights.GetState(TrackLights::pitOutSignal) != PitLight::closed) return std::nullopt;
    return lights.pitExitPosition;
}
