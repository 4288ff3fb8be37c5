// Small tools that race control uses on the field, the lap and the event queue.
#pragma once

#include <cmath>
#include <ranges>
#include <string_view>

#include "ai/path/aidatabase.h"
#include "game/dynman.h"
#include "game/events/eventpayload.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/vehiclescoring.h"

namespace field {

// The slots in use, without the safety car.
inline auto Slots() {
    return std::views::iota(0, dynMan->GetActiveCount()) |
           std::views::transform([](int i) -> VehicleSlot& { return *dynMan->GetSlot(i); });
}
// None unless the index is one of the field and its slot in use.
inline VehicleSlot* Find(int index) {
    VehicleSlot* slot =
        index >= 0 && index < VehicleSlot::fieldCount ? &dynMan->slots[size_t(index)] : nullptr;
    return slot && slot->IsInUse() ? slot : nullptr;
}
VehicleSlot* Player();  // none unless a person's vehicle is in the session

inline float Now() { return float(game->GetSimTime()); }
inline float LapLength() { return std::max(aiDatabase->lap_length, 1.0f); }
// A distance along the lap the shorter way round, and one brought into the lap that begins at `from`.
inline float ShorterWay(float distance) { return std::remainder(distance, LapLength()); }
inline double WithinLap(double distance, double from = 0) {
    return distance - LapLength() * std::floor((distance - from) / LapLength());
}

inline bool IsInPitLane(const VehicleSlot& slot) { return slot.pitState->inPitLane; }
// A remote vehicle of which nothing has been heard for that many seconds.
inline bool IsSilent(const VehicleSlot& slot, float limit) {
    return slot.GetControlMode() == remoteVehicle && game->GetSimTime() - slot.receivedTime >= limit;
}
// m past the line at which the head of the field last crossed under caution or in formation.
inline float GetCautionDistance(const VehicleSlot& slot) {
    return slot.scoring->lapDistance + float(slot.scoring->cautionLaps) * LapLength();
}

// An event of this step; it is queued when the handle ends.
EventHandle Post(Delivery delivery, EventCategory category, int type, int length = 0,
                 int slot = GameEvent::noSlot);
inline EventHandle PostDecision(int systemType, int length = 0, int slot = GameEvent::noSlot) {
    return Post(Delivery::reliable, EventCategory::system, systemType, length, slot);
}
// The same with what it carries, as game/events/raceevents.h has it.
template <EventPayload Payload>
EventHandle Post(Delivery delivery, EventCategory category, int type, const Payload& payload,
                 int slot = GameEvent::noSlot) {
    EventHandle event = eventQueues->stepB.AddEvent();
    FillEvent(*event, delivery, category, Now(), type, payload, slot);
    return event;
}
template <EventPayload Payload>
EventHandle PostDecision(int systemType, const Payload& payload, int slot = GameEvent::noSlot) {
    return Post(Delivery::reliable, EventCategory::system, systemType, payload, slot);
}

// Lines of the message centre, translated; from any thread.
void ShowMessage(std::string_view text);
void RemoveMessage(std::string_view text, bool contains = false);
void Announce(std::string_view commentaryEvent, std::string_view message);

}  // namespace field
