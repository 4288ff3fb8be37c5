// The fixed places of a track: grid, pits, garages and others. Their tables, and the grids that are laid out
// along the path.
#include <numbers>

#include "ai/editor/waypointeditor.h"
#include "ai/path/aidatabase.h"
#include "ai/path/ground.h"
#include "ai/path/restructure.h"
#include "hud/editormessages.h"

namespace {

LocationEntry GetClamped(const std::vector<LocationEntry>& table, int64_t index) {
    if (table.empty()) return {};
    return table[size_t(std::clamp<int64_t>(index, 0, std::ssize(table) - 1))];
}

Vec3 GetGridOrientation(const Vec3& direction, float roll) {
    const bool upright = direction.x == 0 && direction.z == 0;
    return {std::asin(std::clamp(direction.y, -1.0f, 1.0f)),
            upright ? 0 : std::numbers::pi_v<float> - std::atan2(-direction.x, direction.z), roll};
}

// Lays out every second place of the table behind the place `first`, as far beside the path as that one.
// False when there is no path.
bool GenerateColumn(AIDatabase& path, std::span<LocationEntry> table, size_t first, int32_t branchId,
                    float spacing) {
    const Waypoint* const nearest = path.ScanNearestWaypoint(table[first].position, branchId);
    if (!nearest || !nearest->prev) return false;
    const Waypoint& beside = *nearest->prev;
    if (nearest->perpendicular == Vec3() || beside.perpendicular == Vec3()) {
        ShowEditorMessage("you need to find corridors 1st");
        return false;
    }
    const Vec3 offset = table[first].position - beside.position;
    const float lateral = Dot(offset, beside.perpendicular) / beside.perpendicular.LengthSquared();
    float sinceLast = std::fabs(Dot(offset, beside.lines.front().direction.Normalized()));  // m

    size_t place = first + 2;
    const Waypoint* at = beside.prev;
    for (int32_t steps = 0; at && at->next && place + 2 < table.size() && steps < path.WaypointCount();
         ++steps, at = at->prev) {
        const float missing = spacing - sinceLast;
        sinceLast += at->segmentLength;
        if (sinceLast <= spacing) continue;
        const Vec3 direction = at->lines.front().direction.Normalized();
        table[place].position = at->next->position - direction * missing + at->next->perpendicular * lateral;
        table[place].orientation =
            first == 0 ? GetGridOrientation(direction, table[0].orientation.z) : table[place - 1].orientation;
        sinceLast -= spacing;
        place += 2;
    }
    return true;
}

}  // namespace

void TrackLocations::AllocateLocationTables() {
    for (std::vector<LocationEntry>* table : {&grid, &altGrid, &teleport})
        table->assign(size_t(startinggrid), {});
    pits.assign(size_t(pitspots), {});
    garages.assign(size_t(pitspots) * size_t(garagespots), {});
    aux.assign(size_t(auxspots), {});
    NumberSpurBranches(*this);
}

void AIDatabase::ComputeGridSide() {
    if (startinggrid < 4) return;
    const Vec3 third = GetGridLocation(2).position;
    const Vec3 pole = GetGridLocation(0).position - third, fourth = GetGridLocation(3).position - third;
    poleSide = fourth.z * pole.x - pole.z * fourth.x < 0;
}

void WaypointEditor::GenerateGrid(AIDatabase& path, std::span<LocationEntry> table, int32_t branchId,
                                  float spacing) {
    if (table.empty()) table = path.grid;
    if (table.size() >= 2 && !table[0].IsZero() && !table[1].IsZero()) {
        ResetSpecialWaypoints(path);
        if (!GenerateColumn(path, table, 0, branchId, spacing)) return;
        if (!GenerateColumn(path, table, 1, branchId, spacing)) return;
    }
    path.trackState |= TrackState::startLocationsDone;
}

void WaypointEditor::BuildTeleportPlaces(AIDatabase& path) {
    constexpr size_t leftLine = 1;
    constexpr float rowSpacing = 10.5f;  // m
    const Waypoint* at = path.GetWaypoint(path.teleportwp);
    float carried = 0;  // m that the row lies ahead of its waypoint
    for (size_t row = 0; row < path.teleport.size() && at && at->next && at->next->next; row += 2) {
        const Vec3 forward = at->next->next->lines[leftLine].point - at->lines[leftLine].point;
        Vec3 orientation;
        if (!OrientationFromVectors(forward, Cross(forward, at->perpendicular), orientation)) return;
        const auto [left, right] = GetPlacesAbreast(path, *at);
        for (size_t place = row; place < std::min(row + 2, path.teleport.size()); ++place) {
            const Vec3& point = (place == row) == path.poleSide ? left : right;
            path.teleport[place] = {point + at->lines.front().direction.Normalized() * carried, orientation};
        }
        float covered = carried;
        for (int32_t steps = 0; at && covered < rowSpacing && steps < path.WaypointCount(); ++steps)
            if ((at = at->prev)) covered += at->segmentLength;
        carried = covered - rowSpacing;
    }
}

bool AIDatabase::IsGridPlaceGiven(int32_t place) const {
    return place >= 0 && place < std::ssize(grid) && !grid[size_t(place)].IsZero();
}

bool AIDatabase::IsAlternateGridPlace(int32_t place) const {
    return useAlternateGrid && IsGridPlaceGiven(place) && !GetClamped(altGrid, place).IsZero();
}

int32_t AIDatabase::GetGridBranch(int32_t place) const {
    return place + (IsAlternateGridPlace(place) ? altStart : gridStart);
}

LocationEntry AIDatabase::GetGridLocation(int32_t place) const {
    if (IsGridPlaceGiven(place)) return GetClamped(IsAlternateGridPlace(place) ? altGrid : grid, place);
    int32_t last = place - 2;
    while (last >= 0 && !IsGridPlaceGiven(last)) last -= 2;
    if (!IsGridPlaceGiven(last - 2)) return GetClamped(grid, 0);
    const LocationEntry& entry = grid[size_t(last)];
    const Vec3 row = entry.position - grid[size_t(last - 2)].position;
    return {entry.position + row * float((place - last) / 2), entry.orientation};
}

LocationEntry AIDatabase::GetAuxLocation(int32_t spot) const { return GetClamped(aux, spot); }
LocationEntry AIDatabase::GetTeleportLocation(int32_t place) const { return GetClamped(teleport, place); }
LocationEntry AIDatabase::GetPitLocation(int32_t team) const { return GetClamped(pits, team); }

LocationEntry AIDatabase::GetGarageLocation(int32_t team, int32_t garage) const {
    return GetClamped(garages, team + int64_t(garage) * pitspots);
}

bool AIDatabase::IsLocationSet(const LocationEntry& entry) {
    return Level(entry.position) != Vec3() || entry.orientation != Vec3();
}
