// The vehicles that the loaded mod offers.
#pragma once

#include <string>
#include <string_view>

struct VehicleEntry {
    std::string file, description, team;
};

void BuildVehicleCatalogue();
// Makes the vehicle the current one; none when the catalogue is empty.
const VehicleEntry* FindVehicleEntry(std::string_view file);
const VehicleEntry* GetVehicleEntry(int index);  // none outside the catalogue
