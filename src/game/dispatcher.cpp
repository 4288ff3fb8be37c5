// Hands events to what they are about.
#include "game/dynman.h"
#include "game/eventqueue.h"
#include "game/eventtypes.h"
#include "hud/onscreen.h"

namespace {

constexpr int messageLevel = 3;

// One byte for each vehicle in use.
void ApplySpeedCompensation(const GameEvent& event) {
    const int count = dynMan->GetActiveCount();
    // Byte i belongs to the i-th active slot. A payload made for another number of vehicles would
    // hit the wrong cars, so it is dropped whole.
    if (count < 1 || event.payloadLength != count) return;
    // Scales a byte to the range 0 to 1: 51 becomes 0.2 and 255 becomes 1.
    for (int i = 0; i < count; ++i)
        dynMan->GetSlot(i)->speedCompensation = float(event.Get<uint8_t>(i)) / 255;
}

void DispatchVfxEvent(const GameEvent& event) {
    switch (event.type) {
        case VfxEvent::AddMessage:
            AddMessageCenterMessage(event.GetText(), messageLevel);
            break;
        case VfxEvent::RemoveMessage:
            // Byte 0 holds the flag, so the text is read from 1 on.
            RemoveMessageCenterMessage(event.GetText(1), event.Get<uint8_t>(0) != 0);
            break;
    }
}

}  // namespace

void DispatchEvent(GameEvent& event) {
    switch (event.category) {
        case EventCategory::vfx:
            DispatchVfxEvent(event);
            break;
        case EventCategory::system:
            if (event.type == SystemEvent::SpeedComp) ApplySpeedCompensation(event);
            break;
        // Other categories pass without effect, as do system events of another type.
        default:
            break;
    }
}
