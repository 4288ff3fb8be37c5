// Outside races a vehicle is put back into its garage as if it had driven there.
#include "ai/path/aidatabase.h"
#include "collision/objects/collisionobject.h"
#include "collision/objects/collisionpass.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehiclecollision.h"

namespace {

// Follows the links from a waypoint to the first that fits; none at the path's end or when it goes in
// circles.
template <class Predicate>
const Waypoint* Follow(const Waypoint* at, Waypoint* Waypoint::*link, Predicate fits) {
    for (int steps = 2 * aiDatabase->WaypointCount(); at && steps >= 0; --steps, at = at->*link)
        if (fits(*at)) return at;
    return nullptr;
}

bool IsPitLane(const Waypoint* at) { return at && at->branchId == Waypoint::firstPitLane; }

// The last waypoint before the stall.
const Waypoint* FindStallWaypoint(const Vec3& stall) {
    const Waypoint* at = aiDatabase->FindNearestWaypoint(stall, nullptr);
    at = Follow(at, &Waypoint::next,
                [](const Waypoint& w) { return w.bitfields != Waypoint::locationWaypoint; });
    return Follow(at, &Waypoint::prev, [&](const Waypoint& w) {
        return !w.next || Dot(w.next->position - w.position, stall - w.position) >= 0;
    });
}

// Moves the car along the path: into the pit lane, past its stall and on until the lap has ended, so that
// no further lap is counted. A car that starts beyond the pit entry ends its lap on the road, before it
// comes to the stall.
void CarryAlongPath(Vehicle& car, const Waypoint* at, const Waypoint* stall, bool pastStall) {
    const CollisionObject& entry = collisionObjects.vehicles[size_t(car.slot->index)];
    const Vec3 height(0, car.centreHeight, 0);
    car.position = at->position + height;
    car.SyncCollisionBody();
    bool beyondFirstSector = false;
    for (int steps = 2 * aiDatabase->WaypointCount(); at; --steps) {
        if (steps < 0) {
            aiDatabase->ignoreHint = true;
            return;
        }
        car.position = at->position + height;
        car.UpdateCollisionGeometry();
        // Being moved must not give a lap time, neither for the lap that ends nor for one that begins on the
        // way.
        if (auto& timing = car.slot->scoring->lapTiming; timing == lapTimed) timing = lapInvalid;
        if (entry.vehicle) DetectTimingLineCrossings(entry);
        pastStall = pastStall || at == stall;
        beyondFirstSector = beyondFirstSector || at->sectorId != 0;
        if (((pastStall || beyondFirstSector) && at->sectorId == 0) || at->IsChainEnd()) return;
        at = !pastStall && !IsPitLane(at) && IsPitLane(at->branch) && !IsPitLane(at->branch->prev)
                 ? at->branch
                 : at->next;
    }
}

}  // namespace

// Race control sees the vehicle cross every line on the way, so that its laps and sectors stay in order.
void Vehicle::ReturnToGarageAlongPitLane() {
    Expect(HoldsSteps());
    if (!IsLoaded() || game->IsRaceSession() || !slot->scoring->RulesApply(FlagRules::none)) return;
    if ((GetReferencePosition() - slot->GetGarageLocation().position).Length() < 0.5f) return;
    const Waypoint* const start = Follow(GetNearestWaypoint(), &Waypoint::prev, [&](const Waypoint& w) {
        return w.sectorId == slot->scoring->sector;
    });
    const VehicleSlot::Place pit = slot->GetPitLocation();
    const Waypoint* const stall = FindStallWaypoint(GetPositionForReference(pit.angles, pit.position));
    if (!start || !stall) return;

    const bool pastStall = slot->pitState->inPitLane && IsPitLane(start) &&
                           Follow(start, &Waypoint::next,
                                  [&](const Waypoint& w) { return &w == stall || !IsPitLane(&w); }) != stall;
    orientation.SetEuler(angles = pit.angles);
    CarryAlongPath(*this, start, stall, pastStall);

    const VehicleSlot::Place place = slot->GetStartLocation();
    SetReferencePose(place.angles, place.position, true);
    StopMotion();
}
