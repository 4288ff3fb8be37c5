// The messages that concern the network session itself, and never reach the game's dispatcher.
#pragma once

struct GameEvent;

// False when the event is none of them. Its sender and length have been checked.
bool HandleSessionMessage(const GameEvent& event);
