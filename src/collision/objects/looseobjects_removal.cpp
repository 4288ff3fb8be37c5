// Loose objects come to rest. Those on the road, and all parts of vehicles, are taken away after a while.
#include "ai/path/aidatabase.h"
#include "ai/path/waypoint.h"
#include "collision/objects/looseobjectbody.h"
#include "game/settings/plrfile.h"

bool LooseObjectBody::CheckRest(double now) {
    constexpr double bottomless = -100;  // m/s: an object that falls faster has fallen through the world
    stateTime = now;
    if (IsAwake(now)) {
        if (!instance) return false;
        if (body.velocity.y < bottomless) {
            Stop();
            awakeUntil = now;
        }
        return true;
    }
    Stop();
    if (now <= restTime && now <= awakeUntil + double(playerFile->debrisRemoval)) return true;
    if (IsNearRacingLine()) Remove();
    return false;
}

bool LooseObjectBody::IsNearRacingLine() const {
    if (isVehiclePart) return true;
    const Waypoint* const waypoint = aiDatabase->FindNearestWaypoint(Vec3(body.position), nullptr);
    if (!waypoint) return false;
    const float aside = Dot(Vec3(body.position) - waypoint->position, waypoint->perpendicular);
    const float beyond = aside < 0 ? -aside - waypoint->roadLeft : aside - waypoint->roadRight;
    constexpr float verge = 1;  // m
    return beyond < boundingRadius + verge;
}
