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
// The slot with that index; none when the index is not one of the field, or the slot is not in use.
inline VehicleSlot* Find(int index) {
    VehicleSlot* slot =
        index >= 0 && index < VehicleSlot::fieldCount ? &dynMan->slots[size_t(index)] : nullptr;
    return slot && slot->IsInUse() ? slot : nullptr;
}
VehicleSlot* Player();  // none unless a person's vehicle is in the session

inline float Now() { return float(game->GetSimTime()); }
inline float LapLength() { return std::max(aiDatabase->lap_length, 1.0f); }
// `ShorterWay` gives a distance along the lap the shorter way round, negative when that is backwards.
// `WithinLap` adds or takes off whole laps, so that the distance lies in the lap that begins at `from`.
inline float ShorterWay(float distance) { return std::remainder(distance, LapLength()); }
inline double WithinLap(double distance, double from = 0) {
    return distance - LapLength() * std::floor((distance - from) / LapLength());
}

inline bool IsInPitLane(const VehicleSlot& slot) { return slot.pitState->inPitLane; }
// A remote vehicle of which nothing has been heard for that many seconds.
inline bool IsSilent(const VehicleSlot& slot, float limit) {
    return slot.GetControlMode() == remoteVehicle && game->GetSimTime() - slot.receivedTime >= limit;
}
// Where a vehicle is in the queue of a caution or formation, in m. Its caution laps count, so that distances
// still compare when only some of the vehicles have crossed the finish line.
inline float GetCautionDistance(const VehicleSlot& slot) {
    return slot.scoring->lapDistance + float(slot.scoring->cautionLaps) * LapLength();
}

// Adds an event of this step. It is queued when the returned handle is destroyed.
EventHandle Post(Delivery delivery, EventCategory category, int type, int length = 0,
                 int slot = GameEvent::noSlot);
inline EventHandle PostDecision(int systemType, int length = 0, int slot = GameEvent::noSlot) {
    return Post(Delivery::reliable, EventCategory::system, systemType, length, slot);
}
// Adds an event with one of the payloads of game/events/raceevents.h.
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

// The text of a message is translated before it is shown in the message centre or removed there. Any thread
// may call these functions.
void ShowMessage(std::string_view text);
void RemoveMessage(std::string_view text, bool contains = false);
void Announce(std::string_view commentaryEvent, std::string_view message);

}  // namespace field
