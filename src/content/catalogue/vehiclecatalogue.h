// The vehicles that the loaded mod offers, sorted by category, and which of them is the current one.
#pragma once

#include <string>
#include <string_view>

#include "content/catalogue/vehicleentry.h"

// Entries whose file is still there and still passes the mod's filter are kept, not read again.
void BuildVehicleCatalogue();
void ClearVehicleCatalogue();
void ReloadVehicleSkins();  // of every vehicle

// --- finding ---
[[nodiscard]] VehicleEntries GetVehicleEntries();
const VehicleEntry* GetVehicleEntry(int index);  // none outside the catalogue
const VehicleEntry* GetCurrentVehicleEntry();
VehicleCameras* GetVehicleCameras(int index);  // to change them; none outside the catalogue
// By its path, else by its file name; selects nothing. -1 for an unknown vehicle.
[[nodiscard]] int FindVehicleIndex(std::string_view file);

// --- selecting ---
void SetCurrentVehicleIndex(int index);
void SelectVehicleByPath(std::string_view path);      // the current one stays for an unknown one
bool SelectVehicleByFileName(std::string_view name);  // the extension is optional; else the first vehicle
// Selects by path and gives the current vehicle, which is another one when the file is unknown.
const VehicleEntry* FindVehicleEntry(std::string_view file);

// --- the player's skin: a texture path of the current vehicle ---
void SetSelectedSkin(std::string_view texture);
void ValidateSelectedSkin();  // one that the vehicle lacks becomes its default livery, else its first skin
