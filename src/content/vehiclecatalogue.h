// The vehicles that the loaded mod offers.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "vehicledata/upgradelist.h"

class VehicleUpgrades;

struct VehicleEntry {
    int catalogueIndex = -1;
    std::string physicsFile, headPhysicsFile;  // full names
    std::string file, description, team, pitGroup, number, classes;
    std::array<std::string, 4> drivers;
    const VehicleUpgrades* upgrades = nullptr;  // none when the vehicle has no upgrade file
    UpgradeList aiUpgrades;                     // what the AI's copies of the vehicle have installed
};

void BuildVehicleCatalogue();
// Makes the vehicle the current one; none when the catalogue is empty.
const VehicleEntry* FindVehicleEntry(std::string_view file);
const VehicleEntry* GetVehicleEntry(int index);             // none outside the catalogue
[[nodiscard]] int FindVehicleIndex(std::string_view file);  // selects nothing; -1 for an unknown vehicle
