#include "content/career/careervehicle.h"

#include "content/career/career.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

const VehicleEntry* CareerVehicle::GetEntry() const { return GetVehicleEntry(FindVehicleIndex(File)); }

std::span<const UpgradeType> CareerVehicle::GetUpgradeTypes() const {
    const VehicleEntry* entry = GetEntry();
    return entry && entry->upgrades ? entry->upgrades->types : std::span<const UpgradeType>();
}

int32_t CareerVehicle::SaleValue() const {
    constexpr double whenNew = 0.78, asScrap = 0.025, wearPerMetre = 1e-8;
    constexpr double ofGift = 0.09, ofUpgrades = 0.8;
    constexpr size_t firstValuedLevel = 2;
    const VehicleEntry* entry = GetEntry();
    if (!entry) return 0;
    const double kept = std::max(whenNew - std::sqrt(std::max(MetersDriven, 0) * wearPerMetre), asScrap);
    int64_t value = std::llround(std::max(entry->baseVehiclePrice, 0) * kept * (FreeVehicle ? ofGift : 1));
    for (const UpgradeType& type : GetUpgradeTypes())
        for (size_t level = firstValuedLevel; level < type.levels.size(); ++level)
            if (upgrades.HasLevel(type.name, int(level)))
                value += std::llround(type.levels[level].Price * kept * ofUpgrades);
    return AddSaturating(0, value);
}

// --- single levels --------------------------------------------------------------------------------

const UpgradeType* CareerVehicle::FindUpgradeType(std::string_view name) const {
    const VehicleEntry* entry = GetEntry();
    return entry && entry->upgrades ? entry->upgrades->FindType(name) : nullptr;
}

bool CareerVehicle::OwnsLevel(const UpgradeType* type, int level) const {
    return type && size_t(level) < type->levels.size() && upgrades.HasLevel(type->name, level);
}

bool CareerVehicle::CanSellUpgrade(const UpgradeType* type, int level) const {
    return OwnsLevel(type, level) && level != 0 && type->ResaleValue > 0;
}

bool CareerVehicle::CanSelectUpgradeLevel(const UpgradeType* type, int level) const {
    return OwnsLevel(type, level) && upgrades.GetLevel(type->name) != level;
}

bool CareerVehicle::SelectUpgradeLevel(const UpgradeType* type, int level) {
    if (!CanSelectUpgradeLevel(type, level)) return false;
    upgrades.InstallLevel(type->name, level);
    return true;
}

// --- packages -------------------------------------------------------------------------------------

bool CareerVehicle::OwnsPackage(const UpgradeClass& package) const {
    return std::ranges::all_of(GetUpgradeTypes(), [&](const UpgradeType& type) {
        return upgrades.HasLevel(type.name, package.aiList.GetLevel(type.name));
    });
}

bool CareerVehicle::HasPackageInstalled(const UpgradeClass& package) const {
    return std::ranges::all_of(GetUpgradeTypes(), [&](const UpgradeType& type) {
        return upgrades.GetLevel(type.name) == package.aiList.GetLevel(type.name);
    });
}

// The price of all levels that the player would have to buy for the package.
int32_t CareerVehicle::GetPackagePrice(const UpgradeClass& package) const {
    int64_t price = 0;
    for (const UpgradeType& type : GetUpgradeTypes()) {
        const int wanted = std::min(package.aiList.GetLevel(type.name), int(type.levels.size()) - 1);
        if (wanted < 0 || upgrades.HasLevel(type.name, wanted)) continue;
        for (int level = type.Incremental ? 0 : wanted; level <= wanted; ++level)
            if (!upgrades.HasLevel(type.name, level)) price += type.levels[size_t(level)].Price;
    }
    return AddSaturating(0, price);
}

bool CareerVehicle::ApplyUpgradePackage(const UpgradeClass& package, bool checkOnly) {
    if (!OwnsPackage(package) || HasPackageInstalled(package)) return false;
    if (checkOnly) return true;
    for (const UpgradeType& type : GetUpgradeTypes())
        SelectUpgradeLevel(&type, package.aiList.GetLevel(type.name));
    return true;
}
