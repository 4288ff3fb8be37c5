// Stand-ins for the vehicles of other players, until it is known what they drive.
#pragma once

class Instance;

// Loads a stand-in into the track's scene, hidden. Null when the mod has no such model.
[[nodiscard]] Instance* LoadTempNetVehicle();
// Loads stand-ins until there are that many, as loading one during a session would hold up the picture. 0
// forgets them all.
void FillTempNetVehiclePool(int count);
[[nodiscard]] Instance* TakeTempNetVehicle();   // visible; null when all are taken
bool ReturnTempNetVehicle(Instance* instance);  // false when it is not from the pool
