// The vehicles that the loaded mod offers, sorted by category, and which of them is the current one.
#pragma once

#include <string>
#include <string_view>

#include "content/catalogue/vehicleentry.h"

// An old entry is kept, and its file not read again, if that file is still there and still passes the mod's
// filter.
void BuildVehicleCatalogue();
void ClearVehicleCatalogue();
void ReloadVehicleSkins();  // reads the skins of every vehicle anew

// --- finding ---
[[nodiscard]] VehicleEntries GetVehicleEntries();
const VehicleEntry* GetVehicleEntry(int index);  // null outside the catalogue
const VehicleEntry* GetCurrentVehicleEntry();
VehicleCameras* GetVehicleCameras(int index);  // for code that changes them; null outside the catalogue
// Looks for the path, then for the file name alone. Selects nothing. -1 for an unknown vehicle.
[[nodiscard]] int FindVehicleIndex(std::string_view file);

// --- selecting ---
void SetCurrentVehicleIndex(int index);
void SelectVehicleByPath(std::string_view path);  // an unknown path leaves the current vehicle selected
// The extension may be missing; an unknown name selects the first vehicle that is no pace car.
bool SelectVehicleByFileName(std::string_view name);
// Selects the vehicle by its path and gives it. For an unknown path, gives the vehicle that was current
// before.
const VehicleEntry* FindVehicleEntry(std::string_view file);

// --- the player's skin: a texture path of the current vehicle ---
void SetSelectedSkin(std::string_view texture);
// A skin that the vehicle lacks is replaced by its default livery, or else by its first skin.
void ValidateSelectedSkin();
