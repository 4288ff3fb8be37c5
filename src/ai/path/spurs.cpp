// Spurs of two waypoints that lead the AI from the path into each grid place and pit spot.
#include <algorithm>

#include "ai/editor/waypointeditor.h"
#include "ai/path/aidatabase.h"
#include "ai/path/ground.h"
#include "ai/path/restructure.h"
#include "foundation/tracelog.h"
#include "game/physicsthread.h"
#include "game/vehicleslot.h"

namespace {

constexpr int32_t gridPlaces = TrackLocations::minGridPlaces, pitSpots = TrackLocations::minPitSpots;

// How far behind a place its spur begins: a third of the way to the next place.
float GetApproach(const LocationEntry& first, const LocationEntry& second) {
    constexpr float lonePlace = 8;  // m
    return 0.33f *
           (first.IsZero() || second.IsZero() ? lonePlace : (first.position - second.position).Length());
}

constexpr float gridLeadIn = 15;  // m from a grid place back to the fork

// Whether another path leaves here. A pit lane's link to the main path does not count: it only tells what
// lies beside the lane.
bool HasBranch(const Waypoint& at) {
    return at.branch && (at.branchId == Waypoint::mainPath || at.branch->branchId != Waypoint::mainPath);
}

// The first waypoint without a branch that lies at least so many metres back.
Waypoint* FindJoin(const AIDatabase& path, Waypoint* at, float distance) {
    for (int32_t steps = 0; at && steps <= path.WaypointCount(); ++steps) {
        if ((distance <= 0 || !at->prev) && !HasBranch(*at)) return at;
        if (at->prev) distance -= (at->position - at->prev->position).Length();
        at = at->prev;
    }
    return nullptr;
}

class SpurBuilder {
  public:
    SpurBuilder(AIDatabase& database, int32_t firstSlot) : path(database), slot(firstSlot) {}

    bool HasRoomFor(int32_t spurs) const { return slot + 2 * spurs < path.WaypointCount(); }

    // `AddGrid` and `AddPits` are false when a place cannot be joined to the path.
    bool AddGrid(std::vector<LocationEntry>& table, int32_t firstId, bool oddFirst) {
        const float approach = GetApproach(table[0], table[2]);
        for (int32_t n = 0; n < gridPlaces; ++n) {
            const int32_t place = oddFirst ? n ^ 1 : n;
            LocationEntry& entry = table[size_t(place)];
            if (entry.IsZero()) continue;
            Waypoint* const join =
                FindJoin(path, path.ScanNearestWaypoint(entry.position, Waypoint::mainPath), gridLeadIn);
            if (!join) return false;
            entry.link = &AddSpur(entry, *join, firstId + place, approach, Waypoint::firstPitLane);
        }
        return true;
    }

    bool AddPits() {
        const float approach = GetApproach(path.pits[0], path.pits[1]);
        for (int32_t spot = 0; spot < pitSpots; ++spot) {
            LocationEntry& entry = path.pits[size_t(spot)];
            if (entry.IsZero()) continue;
            const auto [beside, lane, distance] = FindLane(entry.position);
            if (!beside || !beside->prev || !beside->prev->prev || !beside->prev->prev->prev) return false;
            Waypoint* const join = FindJoin(path, beside, 2 * distance);
            if (!join) return false;
            entry.link = &AddSpur(entry, *join, path.pitStart + spot, approach, lane);
        }
        return true;
    }

    // Adds a spur from `join` to the place, and gives the spur's end.
    Waypoint& AddSpur(const LocationEntry& entry, Waypoint& join, int32_t branchId, float approachDistance,
                      int32_t lane) {
        Waypoint& end = AddWaypoint(entry.position, branchId, lane);
        end.SetPrev(&join);
        end.SetNext(&end);
        end.ComputeFrameAndWidths(false);
        end.UpdateDerived();

        const Vec3 forward = AxesFromOrientation(entry.orientation).forward;
        Waypoint& approach = AddWaypoint(entry.position - forward * approachDistance, branchId, lane);
        join.SetBranch(&approach);
        approach.SetPrev(&join);
        approach.SetNext(&end);
        end.SetPrev(&approach);
        approach.ComputeFrameAndWidths(false);
        approach.UpdateDerived();
        return end;
    }

  private:
    struct NearestLane {
        Waypoint* waypoint = nullptr;
        int32_t lane = 0;
        float distance = 99999.9f;  // m
    };
    NearestLane FindLane(const Vec3& position) const {
        NearestLane nearest;
        for (int32_t lane = Waypoint::firstPitLane; lane <= path.pitlanes; ++lane) {
            Waypoint* const waypoint = path.ScanNearestWaypoint(position, lane, 0, path.PitExtensionsStart);
            if (!waypoint) continue;
            const float distance = (waypoint->position - position).Length();
            if (distance < nearest.distance) nearest = {waypoint, lane, distance};
        }
        return nearest;
    }

    Waypoint& AddWaypoint(const Vec3& position, int32_t branchId, int32_t lane) {
        Waypoint& waypoint = TakeWaypoint(path, slot++, branchId, position);
        waypoint.bitfields = Waypoint::locationWaypoint;
        waypoint.pitLane = lane;
        return waypoint;
    }

    AIDatabase& path;
    int32_t slot;
};

// The grid place or pit spot that the spur with this end leads to.
const LocationEntry* FindPlace(const AIDatabase& path, const Waypoint& end) {
    if (!end.inUse || end.next != &end) return nullptr;
    if (end.branchId < path.gridStart || end.branchId >= path.altStart) return nullptr;
    return end.branchId < path.pitStart ? &path.grid[size_t(end.branchId - path.gridStart)]
                                        : &path.pits[size_t(end.branchId - path.pitStart)];
}

// Makes sure of that many free slots at the array's end, and gives the first one.
int32_t ReserveSlots(AIDatabase& path, int32_t count) {
    int32_t first = path.WaypointCount();
    while (first > 0 && !path.waypoints[size_t(first - 1)].inUse) --first;
    if (const int32_t missing = first + count - path.WaypointCount(); missing > 0)
        GrowWaypoints(path, size_t(missing));
    return first;
}

// Whether a spur leaves the road near its grid place. Otherwise the driver would leave the road long before
// the grid, perhaps in a bend.
bool IsJoinedNearby(const Waypoint* end) {
    constexpr float farthest = 150;  // m
    const Waypoint* const approach = end ? end->prev : nullptr;
    const Waypoint* const join = approach ? approach->prev : nullptr;
    return join && join->branch == approach && (approach->position - join->position).Length() < farthest;
}

bool HavePlacesMoved(const AIDatabase& path) {
    constexpr float tolerance = 0.1f;  // m
    return std::ranges::any_of(path.waypoints, [&](const Waypoint& waypoint) {
        const LocationEntry* const place = FindPlace(path, waypoint);
        return place && Level(place->position - waypoint.position).Length() > tolerance;
    });
}

}  // namespace

void AIDatabase::InitLocationWaypoints() {
    Expect(HoldsSteps());
    if (trackState & TrackState::hasLocationWaypoints && HavePlacesMoved(*this)) {
        TRACE(1,
              "AIW DEV- reseting Waypoints for grid and pit because they are found to be different than set "
              "locations");
        WaypointEditor::ResetSpecialWaypoints(*this);
    }
    if (trackState & TrackState::hasLocationWaypoints || !IsMainPathComplete()) return;
    // A path that was recorded or saved in this session has no spare slots.
    const int32_t firstSpare = ReserveSlots(*this, 2 * (2 * gridPlaces + pitSpots) + 1);
    PrepareWaypoints();  // the joins are found along the lines
    CreateLocationWaypoints(firstSpare);
    trackState |= TrackState::hasLocationWaypoints;
    RelinkWaypoints();
}

void AIDatabase::CreateLocationWaypoints(int32_t firstSlot) {
    SpurBuilder spurs(*this, firstSlot);
    if (!spurs.HasRoomFor(2 * gridPlaces)) return;
    const bool joined = spurs.AddGrid(grid, gridStart, true) && spurs.AddGrid(altGrid, altStart, false) &&
                        (!spurs.HasRoomFor(pitSpots) || spurs.AddPits());
    if (!joined)
        TRACE(1, "Not all grid places and pit spots can be joined to the path (%s)", aiwPath.c_str());
}

bool AIDatabase::JoinGridOfSession() {
    Expect(HoldsSteps());
    if (!IsMainPathComplete()) return false;
    std::vector<int32_t> unreached;
    for (int32_t n = 0; n < gridPlaces; ++n)
        if (const int32_t place = n ^ 1; !IsJoinedNearby(FindBranchEnd(GetGridBranch(place))))
            unreached.push_back(place);
    if (unreached.empty()) return false;

    SpurBuilder spurs(*this, ReserveSlots(*this, 2 * int32_t(unreached.size())));
    // The spurs of places that nobody takes in this session make way for the new ones.
    for (Waypoint& waypoint : InUse()) {
        const int32_t id = waypoint.branch ? waypoint.branch->branchId : Waypoint::unassigned;
        if (id < gridStart || (id >= pitStart && id < altStart)) continue;
        const int32_t place = id - (id < pitStart ? gridStart : altStart);
        if (id != GetGridBranch(place) || std::ranges::count(unreached, place)) waypoint.branch = nullptr;
    }
    const auto find = [](int32_t place) {
        const VehicleSlot::Place found = VehicleSlot::FindGridPlace(place);
        return LocationEntry{found.position, found.angles};
    };
    const float approach = GetApproach(find(0), find(2));
    for (const int32_t place : unreached) {
        const LocationEntry entry = find(place);
        const int32_t id = GetGridBranch(place);
        Waypoint* const join =
            FindJoin(*this, ScanNearestWaypoint(entry.position, Waypoint::mainPath), gridLeadIn);
        if (!join) continue;
        // Only the pointers change: the stored indices stay those of the file.
        if (Waypoint* const end = FindBranchEnd(id); end && end->prev) {
            join->branch = end->prev;
            end->prev->prev = join;
        } else {
            const int32_t stored = join->branchIndex;
            Waypoint& added = spurs.AddSpur(entry, *join, id, approach, Waypoint::firstPitLane);
            added.ofSession = added.prev->ofSession = true;
            join->branchIndex = stored;
        }
    }
    VoidWaypointPointers(*this);
    ignoreHint = false;
    PrepareWaypoints();
    ComputeLapDistances();
    ComputeAllRoomTables();
    ComputeLineGeometry();
    FillLineOrientations();
    return true;
}

void AIDatabase::DropSpursOfSession() {
    for (Waypoint& waypoint : waypoints)
        if (waypoint.ofSession) waypoint.inUse = waypoint.ofSession = false;
    RelinkWaypoints();
}
