// Stand-ins for the vehicles of other players, until it is known what they drive.
#pragma once

class Instance;

// Into the track's scene, hidden. None when the mod has no such model.
[[nodiscard]] Instance* LoadTempNetVehicle();
// Loads so many ahead, as loading one during a session would hold up the picture. 0 forgets them all.
void FillTempNetVehiclePool(int count);
[[nodiscard]] Instance* TakeTempNetVehicle();   // shown; none when all are taken
bool ReturnTempNetVehicle(Instance* instance);  // false when it is not of the pool
