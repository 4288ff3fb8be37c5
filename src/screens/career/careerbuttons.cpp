#include "screens/career/careerbuttons.h"

#include "content/career/career.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "screens/menustate.h"
#include "screens/upgrades/upgradeselection.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

namespace {

CareerVehicle* FindOwnVehicle() { return career.FindVehicle(playerFile->vehicleFile.current); }

const UpgradeClass* FindSelectedPackage(const CareerVehicle& vehicle) {
    const VehicleEntry* entry = vehicle.GetEntry();
    const auto index = size_t(menuState.SelectedUpgradeLevel);
    if (!TextEqualNoCase(menuState.SelectedUpgradeType, classPackages) || !entry || !entry->upgrades)
        return nullptr;
    return index < entry->upgrades->classes.size() ? &entry->upgrades->classes[index] : nullptr;
}

// A season may name its vehicle by a path of another machine. So vehicles are looked up in the catalogue,
// which also finds them by the file's name. One that is not installed can only be compared by its path.
const CareerSeason* FindUnfinishedSeasonWith(const CareerVehicle& vehicle) {
    const int index = FindVehicleIndex(vehicle.File);
    for (const auto& season : career.seasons) {
        const std::string& driven = season->player.VehFile;
        if (season->SeasonStatus != SeasonState::finished &&
            (index < 0 ? TextEqualNoCase(driven, vehicle.File) : FindVehicleIndex(driven) == index))
            return season.get();
    }
    return nullptr;
}

}  // namespace

Options_CareerButton::Options_CareerButton(WidgetType buttonType) : type(buttonType) {
    menuState.CareerButtonsPresent = true;
}

void Options_CareerButton::UpdateButton() {
    SetDisabled(TradesUpgrades() ? !TradeUpgrade(true)
                : type == APP_Button_Career_BuyVehicle
                    ? !career.CanBuyVehicle(playerFile->vehicleFile.current)
                    : !FindOwnVehicle());
}

int Options_CareerButton::OnClick() {
    if (TradesUpgrades()) return TradeUpgrade(false) ? handled : refused;
    if (type != APP_Button_Career_BuyVehicle) return SellVehicle();
    return career.BuyVehicle(playerFile->vehicleFile.current) ? handled : refused;
}

bool Options_CareerButton::TradeUpgrade(bool checkOnly) const {
    CareerVehicle* vehicle = FindOwnVehicle();
    const int level = menuState.SelectedUpgradeLevel;
    if (!vehicle || !IsUpgradeSelectedFor(*vehicle)) return false;
    const bool buys = type == APP_Button_Career_BuyUpgrade, sells = type == APP_Button_Career_SellUpgrade;
    if (const UpgradeType* upgrade = vehicle->FindUpgradeType(menuState.SelectedUpgradeType)) {
        if (buys)
            return checkOnly ? career.CanBuyUpgrade(*vehicle, upgrade, level)
                             : career.BuyUpgrade(*vehicle, upgrade, level);
        if (sells)
            return checkOnly ? vehicle->CanSellUpgrade(upgrade, level)
                             : career.SellUpgrade(*vehicle, upgrade, level);
        return checkOnly ? vehicle->CanSelectUpgradeLevel(upgrade, level)
                         : vehicle->SelectUpgradeLevel(upgrade, level);
    }
    const UpgradeClass* package = FindSelectedPackage(*vehicle);
    if (!package) return false;
    if (buys) return career.BuyUpgradePackage(*vehicle, *package, checkOnly);
    if (sells) return career.SellUpgradePackage(*vehicle, *package, checkOnly);
    return vehicle->ApplyUpgradePackage(*package, checkOnly);
}

int Options_CareerButton::SellVehicle() {
    const CareerVehicle* vehicle = FindOwnVehicle();
    if (!vehicle) return refused;
    if (type == APP_Button_Career_SellVehicle && FindUnfinishedSeasonWith(*vehicle)) {
        GoToPage("CAREER_VEHICLE_IN_ACTIVE_SEASON");
        return refused;
    }
    while (const CareerSeason* season = FindUnfinishedSeasonWith(*vehicle)) career.RemoveSeason(season);
    return career.SellVehicle(*vehicle) ? handled : refused;
}
