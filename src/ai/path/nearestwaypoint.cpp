// Which waypoint is nearest to a point.
#include <algorithm>

#include "ai/path/aidatabase.h"
#include "ai/path/ground.h"
#include "foundation/tracelog.h"

namespace {

constexpr float unbounded = std::numeric_limits<float>::max();

// Height counts fourfold, so that a bridge is not taken for the road below it.
float WeightedDistanceSquared(const Vec3& a, const Vec3& b) {
    const Vec3 d = a - b;
    return Vec3(d.x, 4 * d.y, d.z).LengthSquared();
}

bool IsPast(const Waypoint& waypoint, const Vec3& position) {
    return Dot(Level(position - waypoint.position), waypoint.lines.front().direction) > 0;
}

// Follows the links from the hint for as long as the waypoints get nearer to the position, seen from above.
Waypoint* WalkNearer(Waypoint& hint, const Vec3& position) {
    Waypoint* best = &hint;
    float nearest = Level(position - hint.position).LengthSquared();
    for (Waypoint* Waypoint::*link : {&Waypoint::next, &Waypoint::prev}) {
        for (Waypoint* at = hint.*link; at && at->*link != at; at = at->*link) {
            const float distance = Level(position - at->position).LengthSquared();
            if (!(distance < nearest)) break;
            best = at;
            nearest = distance;
        }
    }
    return best;
}

// Follows the links from the hint for as long as the waypoints get nearer to the position; backwards only
// on the given branch. None when the walk runs off the end of a chain.
Waypoint* WalkNearerOnPath(Waypoint& hint, const Vec3& position, int32_t branchId) {
    constexpr int longestWalk = 1001;
    Waypoint* best = &hint;
    float nearest = (position - hint.position).LengthSquared();
    const auto take = [&](Waypoint& waypoint) {
        const float distance = (position - waypoint.position).LengthSquared();
        if (!(distance < nearest)) return false;
        best = &waypoint;
        nearest = distance;
        return true;
    };
    Waypoint* at = hint.prev;
    while (at && at->branchId == branchId && at->prev != at && take(*at)) at = at->prev;
    if (!at) return nullptr;
    at = hint.next;
    for (int steps = 0; at && steps < longestWalk && take(*at); ++steps) at = at->next;
    return at ? best : nullptr;
}

}  // namespace

Waypoint* AIDatabase::GetWaypoint(int32_t index) {
    return index >= 0 && index < WaypointCount() ? &waypoints[size_t(index)] : nullptr;
}

Waypoint* AIDatabase::FindNearestWaypoint(const Vec3& position, const Waypoint* hint, bool road) {
    Waypoint* const start =
        hint && !ignoreHint && Holds(hint) ? &waypoints[size_t(hint - waypoints.data())] : nullptr;
    if (!start) return ScanDrivenPaths(position, nullptr, road);
    Waypoint* const best = WalkNearer(*start, position);
    if (best->branchId == Waypoint::unassigned && start->branchId != Waypoint::unassigned) {
        TRACE(1, "Changed mBranchID from %d to %d", best->branchId, start->branchId);
        best->branchId = start->branchId;
        pathState = PathState::changed;
    }
    return best->DistanceOutside(position, road) < 0 ? best : ScanDrivenPaths(position, best, road);
}

// Whether the waypoint is one of this track's: a hint may be left over from another track.
bool AIDatabase::Holds(const Waypoint* waypoint) const {
    const std::less<const Waypoint*> before;
    return !before(waypoint, waypoints.data()) && before(waypoint, waypoints.data() + waypoints.size()) &&
           (uintptr_t(waypoint) - uintptr_t(waypoints.data())) % sizeof(Waypoint) == 0;
}

// The nearest waypoint if its cell holds the position, else the one whose cell is nearest.
Waypoint* AIDatabase::ScanDrivenPaths(const Vec3& position, Waypoint* candidate, bool road) {
    constexpr float cellReach = 30, farOutside = 1e9f;  // m
    const auto reachOf = [](float outside) { return (outside + cellReach) * (outside + cellReach); };
    Waypoint *nearest = candidate, *nearestCell = candidate;
    float distance = candidate ? WeightedDistanceSquared(position, candidate->position) : unbounded;
    float outside = candidate ? candidate->DistanceOutside(position, road) : farOutside;
    float reach = candidate ? reachOf(outside) : unbounded;

    const int32_t lastBranch = pitlanes > 1 ? Waypoint::firstPitLane + 1 : Waypoint::firstPitLane;
    for (Waypoint& waypoint : waypoints) {
        if (!waypoint.inUse || waypoint.branchId < Waypoint::mainPath || waypoint.branchId > lastBranch)
            continue;
        const float weighted = WeightedDistanceSquared(position, waypoint.position);
        if (weighted < distance) {
            nearest = &waypoint;
            distance = weighted;
        }
        if (outside <= 0 || !(weighted < reach)) continue;
        if (const float cell = waypoint.DistanceOutside(position, road); cell <= outside) {
            nearestCell = &waypoint;
            outside = cell;
            reach = reachOf(cell);
        }
    }
    if (!nearest) return nullptr;
    return nearest->DistanceOutside(position, road) < 0 ? nearest : nearestCell;
}

Waypoint* AIDatabase::ScanNearestWaypoint(const Vec3& position, int32_t branchId, int32_t from, int32_t to) {
    if (from >= to) from = 0, to = WaypointCount();
    Waypoint* best = nullptr;
    float nearest = 1e37f;
    for (int32_t i = std::max(from, 0); i < std::min(to, WaypointCount()); ++i) {
        Waypoint& waypoint = waypoints[size_t(i)];
        if (!waypoint.inUse || waypoint.branchId != branchId) continue;
        if (const float distance = (position - waypoint.position).LengthSquared(); distance < nearest) {
            best = &waypoint;
            nearest = distance;
        }
    }
    return best && IsPast(*best, position) ? best->next : best;
}

Waypoint* AIDatabase::FindNearestWaypointOnPath(const Vec3& position, const Waypoint* hint, int32_t branchId,
                                                bool ahead) {
    if (hint && Holds(hint)) {
        Waypoint* start = &waypoints[size_t(hint - waypoints.data())];
        if (start->branchId != branchId && start->branch && start->branch->branchId == branchId)
            start = start->branch;
        Waypoint* best = WalkNearerOnPath(*start, position, branchId);
        if (best && ahead && IsPast(*best, position)) best = best->next;
        if (best && best->branchId == branchId) return best;
    }
    return ScanNearestWaypoint(position, branchId);
}

Waypoint* AIDatabase::FindBranchEnd(int32_t branchId) {
    const auto last = std::find_if(waypoints.rbegin(), waypoints.rend(), [&](const Waypoint& waypoint) {
        return waypoint.inUse && waypoint.branchId == branchId;
    });
    if (last == waypoints.rend()) return nullptr;
    Waypoint* at = &*last;
    for (int32_t steps = 0; !at->IsChainEnd(); ++steps, at = at->next)
        if (steps > WaypointCount()) return &*last;  // the branch runs into the lap, which has no end
    return at;
}
