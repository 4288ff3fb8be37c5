// Vehicle states at other times than those at which they were taken.
#pragma once

#include "game/events/gameevent.h"

// `limit`: s that it goes at most, 0 for the multiplayer settings'. `gravityFactor`: 0 keeps it from falling.
[[nodiscard]] GameEvent ExtrapolateVehicleState(float limit, float time, const GameEvent& source,
                                                float gravityFactor);
// Keeps a vehicle state that much above the ground, and a remote vehicle within the track's width.
void ClampToTrackWidth(GameEvent& record, float extraHeight);
