#include "screens/upgrades/upgradeselection.h"

#include "content/career/career.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "screens/menustate.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

namespace {

const VehicleUpgrades noUpgrades;

// The vehicle for which an upgrade is selected: others may have upgrades of the same names at other prices.
std::string vehicleOfSelection;

// On a career's pages, upgrades are for the vehicle that races the season. The player's own vehicle comes
// back with the next race outside the season.
void ChooseVehicleOfSeason() {
    if (playerFile->GetGameMode() != championshipMode || game->GetState() > GameState::Setup ||
        career.GetCurrentSeasonStatus() != SeasonState::entered)
        return;
    SelectVehicleByFileName(GetPathFileName(career.GetCurrentSeason()->player.VehFile));
    if (const VehicleEntry* entry = GetCurrentVehicleEntry()) playerFile->SetVehicle(entry->file);
}

}  // namespace

UpgradeTarget::UpgradeTarget()
    : entry(GetCurrentVehicleEntry()),
      upgrades(entry && entry->upgrades ? *entry->upgrades : noUpgrades),
      owned(entry ? career.FindVehicle(entry->file) : nullptr) {}

UpgradeTarget UpgradeTarget::Begin() {
    ChooseVehicleOfSeason();
    SelectVehicleByPath(playerFile->vehicleFile.current);
    const UpgradeTarget target;
    menuState.currentUpgrades = target.owned ? target.owned->upgrades : UpgradeList();
    menuState.ShowroomRefreshRequest = true;
    return target;
}

void UpgradeTarget::ShowLevel(std::string_view type, int level) {
    menuState.currentUpgrades.InstallLevel(type, level);
    menuState.ShowroomRefreshRequest = true;
}

void UpgradeTarget::ShowPackage(const UpgradeClass& package) const {
    for (const UpgradeType& type : upgrades.types) ShowLevel(type.name, package.aiList.GetLevel(type.name));
}

bool UpgradeTarget::IsPackageShown(const UpgradeClass& package) const {
    return std::ranges::all_of(upgrades.types, [&](const UpgradeType& type) {
        return menuState.currentUpgrades.GetLevel(type.name) == package.aiList.GetLevel(type.name);
    });
}

void ClearUpgradeSelection() {
    for (std::string* text : {&menuState.SelectedUpgradeType, &menuState.SelectedUpgradeDescription,
                              &menuState.SelectedUpgradePrerequisite, &menuState.SelectedUpgradeMinimumClass})
        text->clear();
    menuState.SelectedUpgradeLevel = -1;
    menuState.SelectedUpgradePrice = 0;
    // Notes the vehicle that is shown. Another list of the page may show one that is not the profile's, and
    // then the selection must not serve the buttons, which buy and sell for the profile's vehicle.
    const VehicleEntry* shown = GetCurrentVehicleEntry();
    vehicleOfSelection = shown ? shown->file : "";
}

bool IsUpgradeSelectedFor(const CareerVehicle& vehicle) {
    return menuState.SelectedUpgradeLevel >= 0 && career.FindVehicle(vehicleOfSelection) == &vehicle;
}
