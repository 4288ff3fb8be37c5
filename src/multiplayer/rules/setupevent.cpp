#include "multiplayer/rules/setupevent.h"

#include "racecontrol/field.h"
#include "vehicledata/setup/garagesetup.h"

namespace {
constexpr int longestPayload = 395;
}

std::span<const uint8_t> GetPayload(const GameEvent& event, int from) {
    return std::span(event.payload)
        .first(event.payloadLength)
        .subspan(size_t(std::min<int>(from, event.payloadLength)));
}

std::optional<GameEvent> PackSetup(const GarageSetup& setup, int type, int head, int slot) {
    GameEvent event;
    const int length = setup.Pack(std::span(event.payload).first(longestPayload).subspan(size_t(head)));
    if (length <= 0) return {};
    event.Init(Delivery::reliable, EventCategory::other, field::Now(), type, head + length, slot);
    return event;
}

void ResizePayload(GameEvent& event, int length) {
    event.SetHeader(event.category, event.session, Delivery::reliable, event.slot, event.type, length);
}
