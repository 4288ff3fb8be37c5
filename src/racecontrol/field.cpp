#include "racecontrol/field.h"

#include "foundation/expect.h"
#include "foundation/text.h"
#include "hud/onscreen.h"
#include "sound/commentary.h"

namespace field {

VehicleSlot* Player() { return IsPlayerVehicleActive() ? dynMan->GetPlayerSlot() : nullptr; }

EventHandle Post(Delivery delivery, EventCategory category, int type, int length, int slot) {
    EventHandle event = eventQueues->stepB.AddEvent();
    [[maybe_unused]] const bool fits = event->Init(delivery, category, Now(), type, length, slot);
    Expect(fits);
    return event;
}

void ShowMessage(std::string_view text) { PostAddMessageEvent(TranslateText(text)); }

void RemoveMessage(std::string_view text, bool contains) {
    PostRemoveMessageEvent(TranslateText(text), contains);
}

void Announce(std::string_view commentaryEvent, std::string_view message) {
    TriggerCommentaryEvent(commentaryEvent);
    ShowMessage(message);
}

}  // namespace field
