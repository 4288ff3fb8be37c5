// The payload of an event as a type of its own. Only this type knows the byte layout: it has `Write`, a
// static `Read`, and a fixed `length` or `GetLength()`.
#pragma once

#include "game/events/gameevent.h"

template <class T>
concept EventPayload = requires(const T& payload, GameEvent& event) {
    payload.Write(event);
};

// `GameEvent::Init` with the payload in place of its length.
template <EventPayload Payload>
void FillEvent(GameEvent& event, Delivery delivery, EventCategory category, float time, int type,
               const Payload& payload, int slot = GameEvent::noSlot) {
    int length = 0;
    if constexpr (requires { payload.GetLength(); })
        length = payload.GetLength();
    else
        length = Payload::length;
    event.Init(delivery, category, time, type, length, slot);
    payload.Write(event);
}
