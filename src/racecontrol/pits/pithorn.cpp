// The horn that sounds as a vehicle turns into the pit lane.
#include <cmath>

#include "game/events/eventtypes.h"
#include "game/vehicleslot.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"

void Steward::SoundPitHorn(const VehicleSlot& slot) {
    constexpr float pause = 3;  // s
    if (std::abs(field::Now() - lastPitHorn) <= pause) return;
    lastPitHorn = field::Now();
    field::Post(Delivery::repeated, EventCategory::vfx, VfxEvent::PitHorn, 0, slot.index);
}
