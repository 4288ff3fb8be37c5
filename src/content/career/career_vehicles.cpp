// Buying, selling and being given vehicles and their upgrades.
#include "content/career/career.h"
#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/filterexpression.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/opponentfield.h"
#include "foundation/keyvalue.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

namespace {

using Vehicles = std::vector<std::unique_ptr<CareerVehicle>>;

int32_t GetPrice(const VehicleEntry& entry) { return std::max(entry.baseVehiclePrice, 0); }

int32_t FindFreeID(const Vehicles& owned, const Vehicles& unavailable) {
    std::vector<bool> taken(owned.size() + unavailable.size() + 1);
    for (const Vehicles* list : {&owned, &unavailable})
        for (const auto& vehicle : *list)
            if (size_t(vehicle->ID) < taken.size()) taken[size_t(vehicle->ID)] = true;
    return int32_t(std::ranges::find(taken, false) - taken.begin());
}

// A vehicle whose file now lies in another folder is still the same vehicle, unless the career already has
// one with that file.
void FollowMovedFiles(const Vehicles& all) {
    for (const auto& vehicle : all) {
        const VehicleEntry* entry = vehicle->GetEntry();
        const auto isThere = [entry](const auto& other) { return TextEqualNoCase(other->File, entry->file); };
        if (entry && std::ranges::none_of(all, isThere)) vehicle->File = entry->file;
    }
}

std::vector<const VehicleEntry*> FindNamedVehicles(std::string_view words) {
    std::vector<const VehicleEntry*> found;
    for (const std::string_view word : SplitClassWords(words)) {
        std::string name(word);
        if (!ContainsNoCase(name, ".veh")) name += ".veh";
        const VehicleEntry* entry = GetVehicleEntry(FindVehicleIndex(name));
        if (entry && TextEqualNoCase(GetPathFileName(entry->file), name)) found.push_back(entry);
    }
    return found;
}

}  // namespace

// As long as this object lives, the career can afford everything. After that it has its old money again.
class Career::FreeOfCharge {
  public:
    explicit FreeOfCharge(Career& buyer)
        : owner(buyer),
          money(std::exchange(buyer.Money, plenty)),
          experience(std::exchange(buyer.Experience, plenty)),
          moneyChanged(buyer.moneyChanged) {}
    ~FreeOfCharge() { owner.Money = money, owner.Experience = experience, owner.moneyChanged = moneyChanged; }

  private:
    static constexpr int32_t plenty = std::numeric_limits<int32_t>::max();
    Career& owner;
    int32_t money, experience;
    bool moneyChanged;
};

// --- vehicles -------------------------------------------------------------------------------------

CareerVehicle* Career::FindVehicle(std::string_view vehicleFile) const {
    for (const auto& vehicle : vehicles)
        if (vehicle->File.size() == vehicleFile.size() && TextEqualNoCase(vehicle->File, vehicleFile))
            return vehicle.get();
    return nullptr;
}

CareerVehicle* Career::FindVehicleByID(int32_t id) const {
    const auto found = std::ranges::find(vehicles, id, &CareerVehicle::ID);
    return found == vehicles.end() ? nullptr : found->get();
}

bool Career::CanDriveVehicle(const VehicleEntry* entry) const {
    return entry && (DriveAnyUnlocked != driveUnlocked || Experience >= entry->unlockExperience);
}

bool Career::CanBuyVehicle(std::string_view vehicleFile) const {
    const VehicleEntry* entry = GetVehicleEntry(FindVehicleIndex(vehicleFile));
    return entry && !FindVehicle(entry->file) && Money >= GetPrice(*entry) &&
           Experience >= entry->unlockExperience;
}

CareerVehicle* Career::BuyVehicle(std::string_view vehicleFile) {
    if (!CanBuyVehicle(vehicleFile)) return nullptr;
    const VehicleEntry& entry = *GetVehicleEntry(FindVehicleIndex(vehicleFile));
    auto vehicle = std::make_unique<CareerVehicle>();
    vehicle->ID = FindFreeID(vehicles, unavailableVehicles);
    vehicle->File = entry.file;
    vehicle->MoneySpent = GetPrice(entry);
    AddMoney(-GetPrice(entry));
    return vehicles.emplace_back(std::move(vehicle)).get();
}

bool Career::SellVehicle(const CareerVehicle& vehicle) {
    const auto found = std::ranges::find(vehicles, &vehicle, &std::unique_ptr<CareerVehicle>::get);
    if (found == vehicles.end() || !vehicle.GetEntry()) return false;
    AddMoney(vehicle.SaleValue());
    vehicles.erase(found);
    return true;
}

void Career::GiveStartingVehicle() {
    bool first = true;
    for (const auto& node : contentSettings.root.children) {
        if (!TextEqualNoCase(node->name, "StartingVehicle") || !node->value) continue;
        const std::vector<const VehicleEntry*> choice = FindNamedVehicles(*node->value);
        if (choice.empty()) continue;
        CareerVehicle* given = [&] {
            const FreeOfCharge free(*this);
            return BuyVehicle(choice[size_t(RunTimeRandom()) % choice.size()]->file);
        }();
        if (!given) continue;
        given->MoneySpent = 0;
        given->FreeVehicle = true;
        if (!std::exchange(first, false)) continue;
        playerFile->SetVehicle(given->File);
        SinglePlayerVehicle = given->File;
        filteredVehicles.Build("*", 0);
        SinglePlayerFilter = MultiPlayerFilter = filteredVehicles.filterText;
        AutoChangeOpponentFilter();
        // `GiveToProfile` sets the profile to this filter later.
        SinglePlayerFilter = playerFile->mode[grandPrixMode].allowedVehicles.current;
    }
}

void Career::GrantAllVehicles() {
    for (const auto& entry : GetVehicleEntries()) {
        const FreeOfCharge free(*this);
        BuyVehicle(entry->file);
    }
}

void Career::SplitVehicles() {
    Vehicles all = std::exchange(vehicles, {});
    for (auto& vehicle : std::exchange(unavailableVehicles, {})) all.push_back(std::move(vehicle));
    FollowMovedFiles(all);
    for (auto& vehicle : all) {
        const VehicleEntry* entry = vehicle->GetEntry();
        const bool installed = entry && TextEqualNoCase(entry->file, vehicle->File);
        (installed ? vehicles : unavailableVehicles).push_back(std::move(vehicle));
    }
}

void Career::SortVehicles() {
    std::ranges::stable_sort(vehicles, {}, [](const auto& vehicle) {
        return std::pair(uint32_t(FindVehicleIndex(vehicle->File)),
                         LowerCase(vehicle->File));  // vehicles that the catalogue lacks come last
    });
}

void Career::RefreshVehicleClasses() const {
    for (const auto& vehicle : vehicles)
        if (const VehicleEntry* entry = vehicle->GetEntry())
            entry->effectiveClasses = GetVehicleClasses(*entry, &vehicle->upgrades, false);
}

void Career::ClearVehicleClassOverrides() const {
    for (const auto& vehicle : vehicles)
        if (const VehicleEntry* entry = vehicle->GetEntry()) entry->effectiveClasses.clear();
}

// --- upgrades -------------------------------------------------------------------------------------

bool Career::CanBuyUpgrade(const CareerVehicle& vehicle, const UpgradeType* type, int level) const {
    if (!type || !vehicle.GetEntry() || size_t(level) >= type->levels.size()) return false;
    for (int below = 1; type->Incremental && below < level; ++below)
        if (!vehicle.OwnsLevel(type, below)) return false;
    return !vehicle.OwnsLevel(type, level) && Money >= type->levels[size_t(level)].Price;
}

bool Career::BuyUpgrade(CareerVehicle& vehicle, const UpgradeType* type, int level) {
    if (!CanBuyUpgrade(vehicle, type, level)) return false;
    const int64_t price = type->levels[size_t(level)].Price;
    vehicle.MoneySpent = AddSaturating(vehicle.MoneySpent, price);
    AddMoney(AddSaturating(0, -price));
    vehicle.upgrades.InstallLevel(type->name, level);
    return true;
}

bool Career::SellUpgrade(CareerVehicle& vehicle, const UpgradeType* type, int level) {
    if (!vehicle.CanSellUpgrade(type, level)) return false;
    const int64_t price = type->levels[size_t(level)].Price;
    vehicle.MoneySpent = AddSaturating(vehicle.MoneySpent, -price);
    AddMoney(RoundAmount(double(price) * type->ResaleValue));
    vehicle.upgrades.RemoveLevel(type->name, level);
    return true;
}

bool Career::BuyUpgradePackage(CareerVehicle& vehicle, const UpgradeClass& package, bool checkOnly) {
    if (vehicle.OwnsPackage(package) || Money < vehicle.GetPackagePrice(package)) return false;
    if (checkOnly) return true;
    for (const UpgradeType& type : vehicle.GetUpgradeTypes()) {
        const int wanted = package.aiList.GetLevel(type.name);
        for (int level = type.Incremental ? 0 : wanted; level <= wanted; ++level)
            if (!vehicle.OwnsLevel(&type, wanted)) BuyUpgrade(vehicle, &type, level);
        vehicle.SelectUpgradeLevel(&type, wanted);
    }
    return true;
}

bool Career::SellUpgradePackage(CareerVehicle& vehicle, const UpgradeClass& package, bool checkOnly) {
    bool any = false;
    for (const UpgradeType& type : vehicle.GetUpgradeTypes()) {
        const int level = package.aiList.GetLevel(type.name);
        any |= checkOnly ? vehicle.CanSellUpgrade(&type, level) : SellUpgrade(vehicle, &type, level);
    }
    return any;
}

void Career::GiveUpgrade(CareerVehicle& vehicle, const UpgradeType* type, int level) {
    const FreeOfCharge free(*this);
    if (!BuyUpgrade(vehicle, type, level)) vehicle.SelectUpgradeLevel(type, level);
}

void Career::GiveUpgradePackage(CareerVehicle& vehicle, const UpgradeClass& package) {
    const FreeOfCharge free(*this);
    if (!BuyUpgradePackage(vehicle, package)) vehicle.ApplyUpgradePackage(package);
}
