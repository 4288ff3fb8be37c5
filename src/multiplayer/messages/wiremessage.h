// A game event as it travels: time stamp, code word and payload, little-endian.
#pragma once

#include <array>
#include <optional>
#include <span>

#include "game/events/eventpayload.h"
#include "game/events/gameevent.h"

struct WireMessage {
    static constexpr size_t headerSize = 6, longest = 432;

    std::array<uint8_t, longest> bytes;
    size_t length = 0;

    explicit WireMessage(const GameEvent& event);  // a full location in its packed form
    std::span<const uint8_t> GetBytes() const { return {bytes.data(), length}; }

    // False unless the code word tells the payload's true length. A location stays packed.
    [[nodiscard]] static bool Read(std::span<const uint8_t> message, double localTime, GameEvent& event);
};

// One of the session's own messages: reliable, of this moment and this node, its payload all zeroes.
[[nodiscard]] GameEvent MakeNetEvent(EventCategory category, int type, int length = 0,
                                     int slot = GameEvent::noSlot);
template <EventPayload Payload>
[[nodiscard]] GameEvent MakeNetEvent(EventCategory category, int type, const Payload& payload,
                                     int slot = GameEvent::noSlot) {
    GameEvent event = MakeNetEvent(category, type, 0, slot);
    FillEvent(event, Delivery::reliable, category, event.time, type, payload, slot);
    return event;
}
