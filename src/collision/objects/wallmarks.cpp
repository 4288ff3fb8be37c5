#include "collision/objects/wallmarks.h"

#include "game/dynman.h"
#include "game/events/effectevents.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "vehicle/vehicle.h"

void WallMarks::Add(const VehicleSlot& slot, const Vec3& place, const Vec3& normal, float impulse) {
    Touch& touch = touches[size_t(slot.index)];
    if (impulse > slot.vehicle->damage.WallSkidThresh && impulse > touch.impulse)
        touch = {place, normal, impulse};
}

void WallMarks::Post(float now) {
    constexpr float spacing = 0.8f;  // m between two marks; each is a little longer
    for (size_t slot = 0; slot < touches.size(); ++slot) {
        const auto [place, normal, impulse] = std::exchange(touches[slot], {});
        if (impulse == 0 || (place - lastPlaces[slot]).Length() < spacing) continue;
        lastPlaces[slot] = place;
        const float threshold = std::max(dynMan->slots[slot].vehicle->damage.WallSkidThresh, 0.f);
        const float opacity = std::min(impulse / (2 * threshold), 1.f);
        const EventHandle event = eventQueues->stepB.AddEvent();
        FillEvent(*event, Delivery::repeated, EventCategory::vfx, now, VfxEvent::WallSkid,
                  WallSkid{place, normal, opacity}, int(slot));
    }
}
