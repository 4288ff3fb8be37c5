// The loose objects beside the track and the vehicles' entries among them.
#pragma once

void LoadCollisionObjects();  // before the vehicles
void PlaceCollisionObjects();
void ReleaseCollisionObjects();
