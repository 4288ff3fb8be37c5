// How far into the lap, and in which sector, each waypoint lies: measured from the timing lines of the scene.
#include "ai/path/aidatabase.h"
#include "game/dynman.h"
#include "racecontrol/steward.h"
#include "scene/scene.h"
#include "world/vidman.h"

namespace {

constexpr int32_t unknownSector = 3, lastSector = 2;
constexpr float unknownDistance = -1;

float Distance(const Waypoint& a, const Waypoint& b) { return (a.position - b.position).Length(); }
bool IsMain(const Waypoint& waypoint) { return waypoint.branchId == Waypoint::mainPath; }

// The waypoints for which this one is the previous.
Waypoint* GetFollower(const Waypoint& waypoint) {
    return waypoint.next && waypoint.next->prev == &waypoint ? waypoint.next : nullptr;
}
Waypoint* GetOffshoot(const Waypoint& waypoint) {
    return waypoint.branch && waypoint.branch->prev == &waypoint ? waypoint.branch : nullptr;
}

class SectorFinder {
  public:
    explicit SectorFinder(AIDatabase& database) : path(database) {}

    void Run(Instance& probe) {
        for (Waypoint& waypoint : path.waypoints) {
            waypoint.sectorId = unknownSector;
            waypoint.lapDistance = unknownDistance;
        }
        for (Waypoint& waypoint : path.InUse())
            if (waypoint.prev) MarkCrossings(probe, waypoint);
        for (bool changed = true; changed;) {
            changed = false;
            for (Waypoint& waypoint : path.InUse()) {
                changed |= PassOnDistance(waypoint);
                changed |= PassOnSector(waypoint);
            }
        }
        for (Waypoint& waypoint : path.InUse())
            if (IsMain(waypoint) && waypoint.branch && !IsMain(*waypoint.branch))
                FitSideChain(*waypoint.branch);
        for (Waypoint& waypoint : path.InUse())
            if (waypoint.lapDistance < 0) TakeDistanceFromAhead(waypoint);

        for (Waypoint& waypoint : path.waypoints) {
            if (waypoint.sectorId == unknownSector) waypoint.sectorId = 0;
            waypoint.lapDistance = std::max(waypoint.lapDistance, 0.0f);
        }
        if (sectorStarts[1]) path.sector_1_length = sectorStarts[1]->lapDistance;
        if (sectorStarts[2]) path.sector_2_length = sectorStarts[2]->lapDistance;
    }

  private:
    // Notes which timing lines lie between the waypoint and the one before it.
    void MarkCrossings(Instance& probe, Waypoint& waypoint) {
        constexpr size_t finishObject = 2;  // the finish line's index; the sector lines follow it
        // The probe misses a line that it only touches, so it reaches a little past the waypoint.
        constexpr float overshoot = 0.001f;  // m
        const Vec3 &from = waypoint.prev->position, &to = waypoint.position;
        probe.SetCollisionPoints({{from, to + (to - from).Normalized() * overshoot}});
        for (size_t sector = 0; sector <= lastSector; ++sector) {
            Instance* const line = steward->timingObjects[finishObject + sector];
            probe.ClearCollisionHits();
            if (!line || !probe.TestCollision(*line)) continue;
            waypoint.sectorId = int32_t(sector);
            if (sector == 0) waypoint.lapDistance = (to - probe.GetCollisionContact(0)->position).Length();
            if (!sectorStarts[sector] || !IsMain(*sectorStarts[sector])) sectorStarts[sector] = &waypoint;
        }
    }

    bool PassOnDistance(Waypoint& start) {
        if (start.lapDistance < 0) return false;
        bool changed = false;
        const auto pass = [&](const Waypoint& from, Waypoint* to) {
            if (!to || to->lapDistance >= 0) return false;
            to->lapDistance = from.lapDistance + Distance(from, *to);
            return changed = true;
        };
        pass(start, GetOffshoot(start));
        Waypoint* at = &start;
        while (pass(*at, GetFollower(*at))) at = at->next;
        const Waypoint* const after = GetFollower(*at);
        if (after && at->lapDistance > after->lapDistance && after->sectorId == 0 && IsMain(*at) &&
            IsMain(*after))
            path.lap_length = at->lapDistance + Distance(*at, *after) - after->lapDistance;
        return changed;
    }

    static bool PassOnSector(Waypoint& start) {
        if (start.sectorId == unknownSector) return false;
        bool changed = false;
        const auto pass = [&](Waypoint* to) {
            if (!to || to->sectorId != unknownSector) return false;
            to->sectorId = start.sectorId;
            return changed = true;
        };
        pass(GetOffshoot(start));
        for (Waypoint* at = &start; pass(GetFollower(*at));) at = at->next;
        return changed;
    }

    // A side chain is longer or shorter than the main path beside it. Its distances are stretched so that
    // they do not jump where it crosses the finish line or rejoins.
    void FitSideChain(Waypoint& start) const {
        Waypoint *first = &start, *at = &start;
        for (int32_t steps = 0; !at->IsChainEnd() && steps < path.WaypointCount(); ++steps, at = at->next) {
            const Waypoint& after = *at->next;
            const bool crossing = at->sectorId == lastSector && after.sectorId == 0;
            if (!crossing && !IsMain(after)) continue;
            Stretch(*first, *at, after.lapDistance - Distance(*at, after) + (crossing ? path.lap_length : 0));
            if (IsMain(after)) return;
            first = at->next;
        }
    }

    static void Stretch(Waypoint& first, const Waypoint& last, float lastDistance) {
        const float span = last.lapDistance - first.lapDistance, newSpan = lastDistance - first.lapDistance;
        if (span <= 0 || newSpan <= 0) return;
        for (Waypoint* at = &first; at != &last;) {
            at = at->next;
            at->lapDistance = first.lapDistance + (at->lapDistance - first.lapDistance) * newSpan / span;
        }
    }

    static void TakeDistanceFromAhead(Waypoint& waypoint) {
        constexpr int longestWalk = 500;
        float way = 0;
        const Waypoint* at = &waypoint;
        for (int steps = 0; !at->IsChainEnd() && steps < longestWalk; ++steps) {
            way += Distance(*at, *at->next);
            at = at->next;
            if (at->lapDistance < 0) continue;
            waypoint.lapDistance = at->lapDistance - way;
            return;
        }
    }

    AIDatabase& path;
    std::array<const Waypoint*, lastSector + 1> sectorStarts{};
};

void MeasurePitLane(Waypoint& start) {
    start.pitLaneDistance = 0;
    for (Waypoint* at = &start; GetFollower(*at) && at->next != &start && at->next != at; at = at->next)
        at->next->pitLaneDistance = at->pitLaneDistance + at->segmentLength;
}

// The spur of the player's pit spot.
Waypoint* FindPlayerPit(AIDatabase& path) {
    const VehicleSlot* const player = dynMan->GetPlayerSlot();
    if (!player || player->pit < 0) return nullptr;
    return path.ScanNearestWaypoint(path.GetPitLocation(player->pit).position, path.pitStart + player->pit);
}

}  // namespace

void AIDatabase::FindSectors() {
    Scene* const scene = vidMan->trackScene;
    Instance* const probe = scene ? scene->CreatePrimitive("SectorFinder", "", Scene::triangle) : nullptr;
    if (!probe) return;
    SectorFinder(*this).Run(*probe);
    UnloadInstance(probe);
}

void AIDatabase::ComputeLapDistances() {
    FindSectors();
    for (Waypoint& waypoint : InUse())
        if (IsMain(waypoint) && waypoint.branch && waypoint.branch->branchId < gridStart)
            MeasurePitLane(*waypoint.branch);
    for (Waypoint& waypoint : InUse()) {
        Waypoint* const spur = waypoint.branch;
        if (!spur || spur->branchId < pitStart) continue;
        const Waypoint* const lane =
            ScanNearestWaypoint(spur->position, spur->pitLane, 0, PitExtensionsStart);
        if (lane && lane->prev)
            spur->pitLaneDistance = (lane->pitLaneDistance + lane->prev->pitLaneDistance) / 2;
    }
}

bool AIDatabase::IsPlayerPitOnLeft() {
    const VehicleSlot* const player = dynMan->GetPlayerSlot();
    if (!player || player->pit < 0) return LeftHandedPits;
    const Waypoint* const spur = FindPlayerPit(*this);
    const Waypoint* const lane = spur ? ScanNearestWaypoint(spur->position, spur->pitLane) : nullptr;
    return lane ? lane->LateralOffsetFromLine(spur->position) <= 0 : LeftHandedPits;
}

void AIDatabase::ComputePitEntryDistance() {
    constexpr int longestLane = 701;
    constexpr float warning = 20;  // m
    pitEntryDistance = 0;
    const VehicleSlot* const player = dynMan->GetPlayerSlot();
    if (!player || !player->IsInUse() || player->GetControlMode() == remoteVehicle) return;
    const Waypoint* at = FindPlayerPit(*this);
    for (int steps = 0; at && !IsMain(*at) && steps <= longestLane; ++steps) at = at->prev;
    if (at && IsMain(*at)) pitEntryDistance = at->lapDistance - warning;
}
