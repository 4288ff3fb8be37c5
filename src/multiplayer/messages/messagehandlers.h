// The messages that concern the network session itself, and never reach the game's dispatcher.
#pragma once

struct GameEvent;

// Handles a message of the network session itself; false when the event is no such message. Its sender and
// length have been checked.
bool HandleSessionMessage(const GameEvent& event);
