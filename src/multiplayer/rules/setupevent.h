// Garage setups in the payloads of events.
#pragma once

#include <optional>
#include <span>

#include "game/events/gameevent.h"

class GarageSetup;

[[nodiscard]] std::span<const uint8_t> GetPayload(const GameEvent& event, int from = 0);
// An event with the setup behind `head` free bytes; none when it does not fit.
[[nodiscard]] std::optional<GameEvent> PackSetup(const GarageSetup& setup, int type, int head,
                                                 int slot = GameEvent::noSlot);
void ResizePayload(GameEvent& event, int length);
