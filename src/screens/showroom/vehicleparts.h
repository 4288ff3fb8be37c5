// What the showroom does to the instances of its vehicle, which no physics places there.
#pragma once

class Instance;
class UpgradeList;
class VehicleUpgrades;

// Gives the tyres their camber and a shape at rest, and moves the wheels' middle onto the vehicle's origin.
void PrepareWheels(Instance& vehicle);
// An upgrade type may have a part for each level. Of those, only the part of the installed level is shown.
void ShowInstalledParts(Instance& vehicle, const VehicleUpgrades& upgrades, const UpgradeList& installed);
void HideCockpit(Instance& vehicle);
void StandOnFloor(Instance& vehicle);  // puts the lowest visible point on the floor
void CentreSteering(Instance& vehicle);
