// The links between the waypoints, and changes of the array as a whole.
#include <algorithm>

#include "ai/editor/waypointeditor.h"
#include "ai/path/aidatabase.h"
#include "game/physicsthread.h"

void AIDatabase::RelinkWaypoints() {
    Expect(HoldsSteps());
    for (Waypoint& waypoint : InUse()) {
        const auto find = [&](int32_t index) {
            Waypoint* const target = GetWaypoint(index);
            return target && target->inUse ? target : nullptr;
        };
        waypoint.SetPrev(find(waypoint.prevIndex));
        waypoint.SetNext(find(waypoint.nextIndex));
        waypoint.SetBranch(find(waypoint.branchIndex));
    }
    ComputePitSides();
}

// Links each spur to a pit spot or to the alternate grid with the pit lane's waypoint beside it, and the pit
// lane, where it runs on the road itself, with the main path's waypoints there.
void AIDatabase::FindPartners() {
    for (Waypoint& waypoint : InUse()) {
        if (waypoint.branchId >= pitStart) {
            waypoint.SetBranch(
                ScanNearestWaypoint(waypoint.position, waypoint.pitLane, 0, PitExtensionsStart));
        } else if (waypoint.branchId == Waypoint::firstPitLane && !waypoint.branch) {
            Waypoint* const main = ScanNearestWaypoint(waypoint.position, Waypoint::mainPath);
            if (!main || !main->prev) continue;
            const Vec3 offset = waypoint.position - main->position;
            const float aside = offset.x * main->perpendicular.x + offset.z * main->perpendicular.z;
            if (aside < main->roadRight && -aside < main->roadLeft) waypoint.SetBranch(main);
        }
    }
}

void AIDatabase::ReleaseWaypoints() {
    Expect(HoldsSteps());
    WaypointEditor::ResetSpecialWaypoints(*this);
    waypoints = std::vector<Waypoint>();
    teleportwp = -1;
    PitExtensionsStart = noPitExtensions;
}

void WaypointEditor::CompactWaypoints(AIDatabase& path) {
    path.ignoreHint = true;
    std::vector<int32_t> newIndices;
    int32_t kept = 0;
    for (const Waypoint& waypoint : path.waypoints) newIndices.push_back(waypoint.inUse ? kept++ : -1);
    const auto renumber = [&](int32_t index) {
        return path.GetWaypoint(index) ? newIndices[size_t(index)] : -1;
    };

    if (path.GetWaypoint(path.teleportwp)) path.teleportwp = renumber(path.teleportwp);
    if (path.GetWaypoint(path.PitExtensionsStart))
        path.PitExtensionsStart = int32_t(std::ranges::count(
            std::span(path.waypoints).first(size_t(path.PitExtensionsStart)), true, &Waypoint::inUse));
    for (std::vector<LocationEntry>* table : {&path.grid, &path.altGrid, &path.pits})
        for (LocationEntry& entry : *table)
            if (entry.link) entry.link = path.GetWaypoint(renumber(entry.link->index));
    for (Waypoint& waypoint : path.InUse())
        for (int32_t* index :
             {&waypoint.index, &waypoint.prevIndex, &waypoint.nextIndex, &waypoint.branchIndex})
            *index = renumber(*index);
    std::erase_if(path.waypoints, [](const Waypoint& waypoint) { return !waypoint.inUse; });
}

void WaypointEditor::ResetSpecialWaypoints(AIDatabase& path) {
    path.trackState &= ~TrackState::hasLocationWaypoints;
    for (Waypoint& waypoint : path.waypoints) {
        if (waypoint.branchId == Waypoint::firstPitLane) waypoint.SetBranch(nullptr);
        if (waypoint.bitfields != Waypoint::locationWaypoint) continue;
        if (Waypoint* const before = waypoint.prev) {
            if (before->next == &waypoint) before->SetNext(nullptr);
            if (before->branch == &waypoint) before->SetBranch(nullptr);
        }
        for (Waypoint* after : {waypoint.next, waypoint.branch})
            if (after && after->prev == &waypoint) after->SetPrev(nullptr);
        waypoint.inUse = false;
    }
    for (std::vector<LocationEntry>* table : {&path.grid, &path.altGrid, &path.pits})
        for (LocationEntry& entry : *table) entry.link = nullptr;
    if (waypointEditor) waypointEditor->OnSpecialWaypointsRemoved();
}
