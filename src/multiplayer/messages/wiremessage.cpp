/*
 * Converts between a game event and its bytes on the wire, and makes new events for the session's
 * own messages.
 */
#include "multiplayer/messages/wiremessage.h"

#include "foundation/bytestream.h"
#include "game/game.h"

WireMessage::WireMessage(const GameEvent& event) {
    GameEvent packed;
    // Packing changes the event, so it is done on a copy.
    event.CopyTo(packed);
    PackLocationEvent(packed);
    const uint16_t stamp = MakeTimeStamp(packed.time);
    std::memcpy(bytes.data(), &stamp, sizeof stamp);
    std::memcpy(bytes.data() + sizeof stamp, &packed.code, sizeof packed.code);
    std::memcpy(bytes.data() + headerSize, packed.payload.data(), packed.payloadLength);
    length = headerSize + packed.payloadLength;
}

bool WireMessage::Read(std::span<const uint8_t> message, double localTime, GameEvent& event) {
    ByteReader in(message);
    event.time = ConvertTimeStamp(in.Get<uint16_t>(), localTime);
    in.Get(event.code);
    // The header must be decoded first, as it gives the payload's length. A message with even one
    // byte more or less is refused before any payload is copied.
    return event.DecodeHeader() && !in.Failed() && in.Remaining() == event.payloadLength &&
           in.Read(event.payload.data(), event.payloadLength);
}

GameEvent MakeNetEvent(EventCategory category, int type, int length, int slot) {
    GameEvent event{};
    event.Init(Delivery::reliable, category, float(game->GetSimTime()), type, length, slot);
    return event;
}
