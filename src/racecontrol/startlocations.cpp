// Where a vehicle is put when a session begins: on the grid or in its garage. A track that lacks those places
// must not have the field piled up on one spot, so some are made up.
#include "collision/trackheight.h"
#include "game/settings/plrfile.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackside/trackobjects.h"
#include "scene/instance.h"
#include "scene/mesh.h"
#include "ui/options.h"

namespace {

VehicleSlot::Place ToPlace(const LocationEntry& entry) { return {entry.position, entry.orientation}; }

constexpr int32_t safetyCarGridSpot = 0, safetyCarPitSpot = 1;

// Whether the field stands on the grid, about to leave for its formation lap.
bool IsFormationAboutToLeave() {
    constexpr float leaving = 2;  // s
    if (!game->IsRaceSession() || steward->startType == StartType::standing) return false;
    switch (game->GetSessionPhase()) {
        case SessionPhase::before:
            return playerFile->Current().reconnaissance == 0;
        case SessionPhase::gridWalk:
            return true;
        case SessionPhase::formationLap:
            return field::Now() - steward->times.phaseStart < leaving;
    }
    return false;
}

// The place so many m back along the main path from a waypoint, and so many to the right.
VehicleSlot::Place FindPlaceBehind(const Waypoint* at, float back, float right) {
    for (int steps = 0; back > 0 && at->prev && steps < aiDatabase->WaypointCount(); ++steps) {
        back -= (at->position - at->prev->position).Length();
        at = at->prev;
    }
    const WaypointLine& line = at->lines.front();
    return {at->position - line.direction * back + at->perpendicular * right,
            {0, std::atan2(-line.direction.x, -line.direction.z), 0}};
}

// Moves a point onto the surface of the road, also where there is other ground below that.
Vec3 PutOnRoad(Vec3 point) {
    constexpr double thickest = 3;  // m
    if (const GroundHit below = QueryTrackGroundHeight(Vec3d(point), 1000)) {
        const GroundHit top = QueryTrackGroundHeight({point.x, below.height + thickest, point.z}, 0);
        point.y = float(top ? top.height : below.height);
    }
    return point;
}

// A place before the finish line for a track without a path. The first face of the line's object tells from
// which side the cars come.
std::optional<VehicleSlot::Place> FindPlaceBeforeLine(float back, float right) {
    Instance* const line = FindTrackObject("XFINISH");
    if (!line || line->meshes.empty()) return std::nullopt;
    Vec3 corners[3];
    if (!line->meshes.front()->GetTriangle(0, corners[0], corners[1], corners[2])) return std::nullopt;
    const Vec3 normal = Cross(corners[1] - corners[0], corners[2] - corners[0]);
    const Vec3 towards = Vec3{normal.x, 0, normal.z}.Normalized();
    const Vec3 place = GetPlaceOfObject(*line) - towards * back + Vec3{towards.z, 0, -towards.x} * right;
    return VehicleSlot::Place{PutOnRoad(place), {0, std::atan2(-towards.x, -towards.z), 0}};
}

// Made-up places stand in two staggered columns back from the finish line. Without a path or a line they
// begin at the scene's origin.
VehicleSlot::Place MakeUpGridPlace(int32_t place) {
    constexpr float spacing = 8, aside = 2;  // m
    const float back = spacing * float(place + 1), right = place % 2 == 0 ? -aside : aside;
    const Waypoint* at = nullptr;
    for (const Waypoint& waypoint : aiDatabase->InUse())
        if (waypoint.branchId == Waypoint::mainPath && (!at || waypoint.lapDistance < at->lapDistance))
            at = &waypoint;
    if (at) return FindPlaceBehind(at, back, right);
    return FindPlaceBeforeLine(back, right).value_or(VehicleSlot::Place{PutOnRoad({-right, 0, back}), {}});
}

// A place that the path lacks lies behind the last one of its column that the path has, round the bends too.
VehicleSlot::Place ContinueColumn(int32_t place) {
    int32_t last = place - 2;
    while (last > 2 && !aiDatabase->IsGridPlaceGiven(last)) last -= 2;
    const Vec3 rear = aiDatabase->GetGridLocation(last).position;
    const Waypoint* at = aiDatabase->ScanNearestWaypoint(rear, Waypoint::mainPath);
    if (!at) return ToPlace(aiDatabase->GetGridLocation(place));
    const Vec3 offset = rear - at->position;
    const float row = (aiDatabase->GetGridLocation(last - 2).position - rear).Length();
    return FindPlaceBehind(at, row * float((place - last) / 2) - Dot(offset, at->lines.front().direction),
                           Dot(offset, at->perpendicular));
}

// Moves a place sideways off the road, to the side where there is more room.
VehicleSlot::Place MoveBesideRoad(VehicleSlot::Place place) {
    constexpr float clearance = 2, halfWidth = 1.3f;  // m from the middle of the vehicle
    const Waypoint* at = aiDatabase->ScanNearestWaypoint(place.position, Waypoint::mainPath);
    if (!at) return place;
    const float left = at->wallLeft - at->roadLeft, right = at->wallRight - at->roadRight;
    const auto besideRoad = [&](float road, float wall) {  // close walls leave less room than `clearance`
        return std::min(road + std::min(clearance, (wall - road) / 2), wall - halfWidth);
    };
    const float aside = right >= left ? besideRoad(at->roadRight, at->wallRight)
                                      : -besideRoad(at->roadLeft, at->wallLeft);
    place.position += at->perpendicular * (aside - Dot(place.position - at->position, at->perpendicular));
    place.position = PutOnRoad(place.position);
    return place;
}

// A vehicle without a place in the pits is parked far back on the grid, where it is in nobody's way. Only
// places of one column are used: moved beside the road, two columns would stand in each other.
VehicleSlot::Place OrBehindGrid(const LocationEntry& entry, const VehicleSlot& slot) {
    if (AIDatabase::IsLocationSet(entry)) return ToPlace(entry);
    const int32_t row = slot.IsSafetyCar() ? 0 : 1 + slot.index;
    return MoveBesideRoad(VehicleSlot::FindGridPlace(dynMan->GetActiveCount() + 2 * row));
}

}  // namespace

bool StartsOnGrid(const VehicleSlot& slot) {
    if (slot.IsSafetyCar())
        return IsFormationAboutToLeave() && steward->startType == StartType::rolling &&
               steward->rules.startLocation == 0 && steward->times.skipFormation == neverTime;
    if (!game->IsRaceSession() || !slot.inSession || (slot.IsPlayer() && options->monitorMode)) return false;
    const int32_t phase = game->GetSessionPhase();
    if (steward->startType == StartType::standing)
        return phase == SessionPhase::gridWalk || phase == SessionPhase::countdown;
    const bool backFromFormationLap = steward->startType == StartType::formationLap &&
                                      phase == SessionPhase::countdown && !field::IsInPitLane(slot);
    return IsFormationAboutToLeave() || backFromFormationLap;
}

// For a grid place that they do not know, the path data give the pole position. A place is made up then.
VehicleSlot::Place VehicleSlot::FindGridPlace(int32_t place) {
    const LocationEntry entry = aiDatabase->GetGridLocation(place);
    const bool known = place > 0 ? entry.position != aiDatabase->GetGridLocation(0).position
                                 : AIDatabase::IsLocationSet(entry);
    if (!known) return MakeUpGridPlace(std::max(place, 0));
    return place <= 0 || aiDatabase->IsGridPlaceGiven(place) ? ToPlace(entry) : ContinueColumn(place);
}

VehicleSlot::Place VehicleSlot::GetGridLocation() const {
    return IsSafetyCar() ? OrBehindGrid(aiDatabase->GetAuxLocation(safetyCarGridSpot), *this)
                         : FindGridPlace(gridNumber - 1);
}

VehicleSlot::Place VehicleSlot::GetPitLocation() {
    if (IsSafetyCar()) return OrBehindGrid(aiDatabase->GetAuxLocation(safetyCarPitSpot), *this);
    if (pit < 0) AssignPit();
    return ToPlace(aiDatabase->GetPitLocation(pit));
}

VehicleSlot::Place VehicleSlot::GetGarageLocation() {
    if (IsSafetyCar()) return GetPitLocation();
    if (pit < 0) AssignPit();
    return OrBehindGrid(garageSpot >= 0 ? aiDatabase->GetGarageLocation(pit, garageSpot) : LocationEntry(),
                        *this);
}

VehicleSlot::Place VehicleSlot::GetStartLocation() {
    return StartsOnGrid(*this) ? GetGridLocation() : GetGarageLocation();
}
