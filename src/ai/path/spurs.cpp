// Spurs of two waypoints that lead the AI from the path into each grid place and pit spot.
#include <algorithm>

#include "ai/editor/waypointeditor.h"
#include "ai/path/aidatabase.h"
#include "ai/path/ground.h"
#include "ai/path/restructure.h"
#include "foundation/tracelog.h"
#include "game/physicsthread.h"

namespace {

constexpr int32_t gridPlaces = TrackLocations::minGridPlaces, pitSpots = TrackLocations::minPitSpots;

// How far behind a place its spur begins: a third of the way to the next place.
float GetApproach(const LocationEntry& first, const LocationEntry& second) {
    constexpr float lonePlace = 8;  // m
    return 0.33f *
           (first.IsZero() || second.IsZero() ? lonePlace : (first.position - second.position).Length());
}

class SpurBuilder {
  public:
    SpurBuilder(AIDatabase& database, int32_t firstSlot) : path(database), slot(firstSlot) {}

    bool HasRoomFor(int32_t spurs) const { return slot + 2 * spurs < path.WaypointCount(); }

    // Each is false when a place cannot be joined to the path.
    bool AddGrid(std::vector<LocationEntry>& table, int32_t firstId, bool oddFirst) {
        constexpr float leadIn = 15;  // m
        const float approach = GetApproach(table[0], table[2]);
        for (int32_t n = 0; n < gridPlaces; ++n) {
            const int32_t place = oddFirst ? n ^ 1 : n;
            LocationEntry& entry = table[size_t(place)];
            if (entry.IsZero()) continue;
            Waypoint* const join =
                FindJoin(path.ScanNearestWaypoint(entry.position, Waypoint::mainPath), leadIn);
            if (!join) return false;
            AddSpur(entry, *join, firstId + place, approach, Waypoint::firstPitLane);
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
            Waypoint* const join = FindJoin(beside, 2 * distance);
            if (!join) return false;
            AddSpur(entry, *join, path.pitStart + spot, approach, lane);
        }
        return true;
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

    // A pit lane's link to the main path only tells what lies beside it.
    static bool HasBranch(const Waypoint& at) {
        return at.branch && (at.branchId == Waypoint::mainPath || at.branch->branchId != Waypoint::mainPath);
    }

    // The first waypoint without a branch that lies at least so many metres back.
    Waypoint* FindJoin(Waypoint* at, float distance) const {
        for (int32_t steps = 0; at && steps <= path.WaypointCount(); ++steps) {
            if ((distance <= 0 || !at->prev) && !HasBranch(*at)) return at;
            if (at->prev) distance -= (at->position - at->prev->position).Length();
            at = at->prev;
        }
        return nullptr;
    }

    Waypoint& AddWaypoint(const Vec3& position, int32_t branchId, int32_t lane) {
        Waypoint& waypoint = TakeWaypoint(path, slot++, branchId, position);
        waypoint.bitfields = Waypoint::locationWaypoint;
        waypoint.pitLane = lane;
        return waypoint;
    }

    void AddSpur(LocationEntry& entry, Waypoint& join, int32_t branchId, float approachDistance,
                 int32_t lane) {
        Waypoint& end = AddWaypoint(entry.position, branchId, lane);
        entry.link = &end;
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

// Whether a place has moved away from its spur, or has none because it was set later.
bool HavePlacesChanged(const AIDatabase& path) {
    constexpr float tolerance = 0.1f;  // m
    ptrdiff_t reached = 0;
    for (const Waypoint& waypoint : path.waypoints) {
        const LocationEntry* const place = FindPlace(path, waypoint);
        if (!place) continue;
        if (Level(place->position - waypoint.position).Length() > tolerance) return true;
        ++reached;
    }
    const auto countSet = [](const std::vector<LocationEntry>& table, int32_t most) {
        return std::ranges::count_if(std::span(table).first(size_t(most)),
                                     [](const LocationEntry& entry) { return !entry.IsZero(); });
    };
    return reached < countSet(path.grid, gridPlaces) + countSet(path.pits, pitSpots);
}

}  // namespace

void AIDatabase::InitLocationWaypoints() {
    Expect(HoldsSteps());
    if (trackState & TrackState::hasLocationWaypoints && HavePlacesChanged(*this)) {
        TRACE(1,
              "AIW DEV- reseting Waypoints for grid and pit because they are found to be different than set "
              "locations");
        WaypointEditor::ResetSpecialWaypoints(*this);
    }
    if (trackState & TrackState::hasLocationWaypoints || !IsMainPathComplete()) return;
    int32_t firstSpare = WaypointCount();
    while (firstSpare > 0 && !waypoints[size_t(firstSpare - 1)].inUse) --firstSpare;
    // A path that was recorded or saved in this session has no spare slots.
    constexpr int32_t neededSlots = 2 * (2 * gridPlaces + pitSpots) + 1;
    if (const int32_t missing = firstSpare + neededSlots - WaypointCount(); missing > 0)
        GrowWaypoints(*this, size_t(missing));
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
