// Which setup a car gets: the player's favourite for the track, a setup that the host imposes, or one that
// comes with the car for the AI.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "vehicledata/definition/vehicledefinition.h"
#include "vehicledata/setup/garagesetup.h"

class VehicleSlot;

// A favourite setup, which is loaded automatically.
struct AutoLoadEntry {
    static constexpr int qualifyingKind = 5, raceKind = 10;

    std::string Track;       // the name of its settings folder
    std::string Classes;     // the vehicle's classes; empty for any
    int Session = raceKind;  // decides when several entries fit
    std::string File;
};

struct SetupSelection {
    // The value when no setup is imposed. Otherwise there is one bit for each group of settings that the
    // driver may still change.
    static constexpr int32_t everythingFree = INT32_MAX;

    std::string TempGarageFile;  // the file of the setup that the player drives with
    std::string CurrentSetupFile, FavoriteSetupFile;
    std::vector<AutoLoadEntry> favorites;
    std::string favoritesFile;  // the profile's file from which `favorites` were read
    int32_t ImposedSetupFreeSettings = everythingFree;
    std::optional<int> wetTyres;  // the compound that the player's car has got for the rain by itself
};
inline SetupSelection setupSelection;

// The garage's own reading of the player's car.
extern VehicleDefinition GarageDefinition;

[[nodiscard]] int GetSetupSessionKind();  // what cars are set up for now, as in `AutoLoadEntry::Session`
[[nodiscard]] bool HasDrivenVehicle(const VehicleSlot* slot);  // not one that another instance moves

// Whether the driver may still change a parameter (of a wheel 0 to 3, or `GarageSetup::anyWheel`).
[[nodiscard]] bool IsSettingFree(int wheel, int k);

// Reads the car of a slot with its upgrades, and a setup in which each setting is as the car's files have it.
// False when the car cannot be read.
[[nodiscard]] bool ReadSlotCar(const VehicleSlot& slot, VehicleDefinition& definition, GarageSetup& setup);

// A setup from the host, and for parc ferme what was left in the tank.
struct ImposedSetup {
    std::span<const uint8_t> packed;
    std::optional<double> fuel;  // share of the tank
};

// Reads the slot's car and a setup for it, or with `keepDefinition` only the setup. False when the car cannot
// be read, or keeps its own setup because this one does not load.
[[nodiscard]] bool LoadSetupForSlot(const VehicleSlot* slot, std::string_view file, bool remember,
                                    const ImposedSetup* imposed, bool keepDefinition, GarageSetup& setup);

[[nodiscard]] std::optional<std::string> GetAISetupFile(const VehicleSlot& slot);

// --- favourites -----------------------------------------------------------------------------------
[[nodiscard]] std::optional<std::string> FindFavoriteSetup(const VehicleSlot& slot);
// Sets the favourite for a track, by default the current one. False when there is another that is not to be
// replaced, or saving fails.
bool SetFavoriteSetup(std::string_view file, std::string_view track = {}, bool replace = true);
void RemoveFavoriteSetup(std::string_view file);
void LoadFavorites();
bool SaveFavorites();

// --- the player's setup ---------------------------------------------------------------------------
[[nodiscard]] bool SavePlayerSetupAs(std::string_view file);
bool SaveTempGarageSetup();  // does not count as saving: a modified setup stays modified
void DiscardPlayerSetupChanges();
[[nodiscard]] std::string GetSetupDisplayName(std::string_view file);
struct SetupName {
    std::string text;
    bool modified = false;
};
[[nodiscard]] SetupName GetCurrentSetupDisplayName();
