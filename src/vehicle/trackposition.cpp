// Where a vehicle is: along the lap, in the pit lane, in its garage or off the road.
#include "ai/path/aidatabase.h"
#include "game/game.h"
#include "game/vehicleslot.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

namespace {

bool IsPathBeingEdited() { return aiDatabase->pathState == PathState::changed; }

std::optional<float> FindPathDistance(const Vehicle& car, const Waypoint* at) {
    if (!at || !at->prev || !at->next) return {};
    return at->lapDistance +
           Dot((at->next->position - at->prev->position).Normalized(), car.position - at->position);
}

// 1 when the waypoint lies past the finish line and scoring has not seen the vehicle cross it, -1 the other
// way round.
float CountLapsAhead(const Vehicle& car, const Waypoint& at) {
    constexpr int32_t first = 0, last = 2;
    const int32_t sector = car.slot->scoring->sector;
    return sector == first && at.sectorId == last ? -1 : sector == last && at.sectorId == first ? 1 : 0;
}

}  // namespace

const Waypoint* Vehicle::GetNearestWaypointAt(const Vec3& point) const {
    constexpr float near = 0.25f;  // m
    const Waypoint* const last = IsPathBeingEdited() ? nullptr : nearestWaypoint;
    if (last && (point - nearestWaypointPosition).LengthSquared() <= near * near) return last;
    const Waypoint* const found = aiDatabase->FindNearestWaypoint(point, last);
    // Only steps remember the waypoint, and only that of the vehicle's present place. Otherwise a step's
    // answers would depend on when frames ask, or on questions about places further on.
    if (game->IsStepThread() && point == position) nearestWaypoint = found, nearestWaypointPosition = point;
    return found;
}

float Vehicle::GetTrackDistance() const {
    const float distance = FindPathDistance(*this, GetNearestWaypoint()).value_or(0),
                lap = aiDatabase->lap_length;
    return lap > 0 ? distance - std::floor(distance / lap) * lap : distance;
}

float Vehicle::GetLapDistance() const {
    const Waypoint* const at = GetNearestWaypoint();
    const auto distance = FindPathDistance(*this, at);
    return distance ? *distance + CountLapsAhead(*this, *at) * aiDatabase->lap_length : 0;
}

float Vehicle::GetLapTimeAtPosition() const {
    const Waypoint* const at = GetNearestWaypoint();
    if (!at || !at->prev || !at->next) return 0;
    const auto time = [&](const Waypoint* waypoint) {
        return waypoint->lapTime + CountLapsAhead(*this, *waypoint) * aiDatabase->lapTimeEstimate;
    };
    const Vec3 &from = at->prev->position, span = at->next->position - from;
    const float length = span.Length();
    if (length == 0) return time(at);
    const float here = Dot(span, position - from) / length, middle = Dot(span, at->position - from) / length;
    if (here <= 0) return time(at->prev);
    if (here < middle) return std::lerp(time(at->prev), time(at), here / middle);
    if (here < length) return std::lerp(time(at), time(at->next), (here - middle) / (length - middle));
    return time(at->next);
}

float Vehicle::GetHeadingCosine() const {
    const float speed = GetSpeed();
    return speed > 0 ? -Dot(velocity, orientation.Column(2)) / speed : 0;
}

bool Vehicle::IsInGarage() const {
    constexpr float reach = 2;  // m
    return (GetReferencePosition() - slot->GetGarageLocation().position).LengthSquared() < reach * reach;
}

bool Vehicle::IsOnPitLane() const {
    const Waypoint* const at = IsPathBeingEdited() ? nullptr : GetNearestWaypoint();
    return at && at->branchId == Waypoint::firstPitLane;
}

bool Vehicle::IsOffPath() const {
    constexpr float verge = 2;  // m
    const Waypoint* const at = GetNearestWaypoint();
    if (!at) return false;
    const float right = Dot(at->perpendicular, position - at->position);
    return std::fabs(right) - (right < 0 ? at->roadLeft : at->roadRight) > verge;
}
