// The vehicles that the loaded mod offers.
#pragma once

#include <string_view>

#include "content/catalogue/vehicleentry.h"

void BuildVehicleCatalogue();
// Makes the vehicle the current one; none when the catalogue is empty.
const VehicleEntry* FindVehicleEntry(std::string_view file);
const VehicleEntry* GetVehicleEntry(int index);  // none outside the catalogue
// The class words, with the class that the installed levels give when there are any.
[[nodiscard]] std::string GetVehicleClasses(const VehicleEntry& entry, const UpgradeList* installed,
                                            bool dropAIWords);
[[nodiscard]] int FindVehicleIndex(std::string_view file);  // selects nothing; -1 for an unknown vehicle
