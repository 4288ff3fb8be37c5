// The loose objects beside the track and the vehicles' entries among them.
#pragma once

struct GameEvent;

void LoadCollisionObjects();                            // before the vehicles
void ApplyReceivedObjectState(const GameEvent& event);  // of an object that another instance moves
void PlaceCollisionObjects();
void ReleaseCollisionObjects();
