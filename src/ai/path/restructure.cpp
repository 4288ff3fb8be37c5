#include "ai/path/restructure.h"

#include <algorithm>

#include "ai/driver/aidriver.h"
#include "game/dynman.h"
#include "racecontrol/steward.h"
#include "vehicle/vehicle.h"

void GrowWaypoints(AIDatabase& path, size_t count) {
    Waypoint spare;
    spare.AllocateLines(int(path.drivingLines.size()));
    for (Waypoint& waypoint : path.waypoints)
        if (!waypoint.inUse) waypoint = spare;  // the links of an unused slot are never renewed

    std::vector<std::pair<LocationEntry*, int32_t>> spurEnds;
    for (std::vector<LocationEntry>* table : {&path.grid, &path.altGrid, &path.pits})
        for (LocationEntry& entry : *table)
            if (entry.link) spurEnds.emplace_back(&entry, int32_t(entry.link - path.waypoints.data()));
    path.waypoints.resize(path.waypoints.size() + count, spare);
    for (const auto& [entry, index] : spurEnds) entry->link = path.GetWaypoint(index);
    path.RelinkWaypoints();
}

Waypoint& TakeWaypoint(AIDatabase& path, int32_t index, int32_t branchId, const Vec3& position) {
    Waypoint& waypoint = path.waypoints[size_t(index)];
    waypoint.Reset();
    waypoint.AllocateLines(int(path.drivingLines.size()));
    waypoint.index = index;
    waypoint.inUse = true;
    waypoint.branchId = branchId;
    waypoint.position = position;
    return waypoint;
}

int32_t AppendChain(AIDatabase& path, std::span<const Vec3> points, int32_t branchId, bool closed) {
    const int32_t first = path.WaypointCount(), last = first + int32_t(points.size()) - 1;
    GrowWaypoints(path, points.size());
    for (int32_t i = first; i <= last; ++i) {
        Waypoint& waypoint = TakeWaypoint(path, i, branchId, points[size_t(i - first)]);
        waypoint.prevIndex = i > first ? i - 1 : closed ? last : -1;
        waypoint.nextIndex = i < last ? i + 1 : closed ? first : -1;
    }
    path.RelinkWaypoints();
    return first;
}

void VoidWaypointPointers(AIDatabase& path) {
    ++path.editCounter;
    path.ignoreHint = true;
    for (Waypoint& waypoint : path.waypoints) waypoint.ClearOccupants();
    for (VehicleSlot& slot : dynMan->slots) {
        if (slot.vehicle) slot.vehicle->nearestWaypoint = nullptr;
        if (!slot.aiDriver) continue;
        AIDriver& driver = *slot.aiDriver;
        driver.ClearPathHints();
        driver.route.pitEntryWaypoint = driver.route.gridPathWaypoint = nullptr;
        driver.traffic.neighbours.fill({});
    }
}

void MeasureNewWaypoints(AIDatabase& path) {
    if (!(path.trackState & TrackState::corridorsFound)) return;
    steward->pitBoxes.ShowAllPitBoxObjects();
    for (Waypoint& waypoint : path.InUse()) {
        if (waypoint.perpendicular != Vec3()) continue;
        const bool selected = waypoint.selected;  // measuring selects waypoints that lie beside the road
        waypoint.ComputeFrameAndWidths(false);
        waypoint.selected = selected;
    }
    steward->pitBoxes.UpdatePitBoxObjects();
}

void RecomputeDerivedValues(AIDatabase& path) {
    for (Waypoint& waypoint : path.InUse()) waypoint.UpdateLinePoints();
    for (Waypoint& waypoint : path.InUse()) waypoint.UpdateDerived();
    path.ComputeLapDistances();
    path.ComputeLineGeometry();
}

void NumberSpurBranches(TrackLocations& places) {
    places.gridStart = places.pitlanes + 1;
    places.pitStart = places.gridStart + places.startinggrid;
    places.altStart = places.pitStart + places.pitspots;
}

bool IsMainPathClosed(AIDatabase& path) {
    const auto first = std::ranges::find_if(path.waypoints, &Waypoint::inUse);
    if (first == path.waypoints.end()) return false;
    const Waypoint* at = first->next;
    for (int32_t steps = 1; at && at != &*first && steps < path.WaypointCount(); ++steps) at = at->next;
    return at != nullptr;
}

float FindLateralOfCrossing(const Waypoint& waypoint, const Vec3& from, const Vec3& direction) {
    constexpr float parallel = 1e-6f;
    const auto across = [&](const Vec3& v) { return v.x * direction.z - v.z * direction.x; };
    const float slant = across(waypoint.perpendicular);
    return std::fabs(slant) > parallel ? across(from - waypoint.position) / slant : 0;
}

std::pair<Vec3, Vec3> GetPlacesAbreast(const AIDatabase& path, const Waypoint& waypoint) {
    constexpr size_t leftLine = 1, rightLine = 2;
    constexpr float carWidth = 2;  // m
    const Vec3 &left = waypoint.lines[leftLine].point, &right = waypoint.lines[rightLine].point;
    if ((left - right).Length() >= carWidth) return {left, right};
    const Vec3 middle = (left + right) / 2, half = waypoint.perpendicular * (path.LaneSpacing / 2);
    return {middle - half, middle + half};
}
