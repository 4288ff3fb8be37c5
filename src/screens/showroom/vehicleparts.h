// What the showroom does to the instances of its vehicle, which no physics places there.
#pragma once

class Instance;
class UpgradeList;
class VehicleUpgrades;

// Gives the tyres their camber and a shape at rest, and moves the wheels' middle onto the vehicle's origin.
void PrepareWheels(Instance& vehicle);
// Of the instances that an upgrade has for its levels, the installed one shows.
void ShowInstalledParts(Instance& vehicle, const VehicleUpgrades& upgrades, const UpgradeList& installed);
void HideCockpit(Instance& vehicle);
void StandOnFloor(Instance& vehicle);  // with the lowest point that is seen
void CentreSteering(Instance& vehicle);
