// What the upgrade widgets share: the vehicle that they act on, and the levels that the showroom shows it
// with.
#pragma once

#include <string_view>

struct CareerVehicle;
struct UpgradeClass;
struct VehicleEntry;
class VehicleUpgrades;

inline constexpr std::string_view classPackages = "CLASS PACKAGES";  // stands in place of an upgrade type

// The vehicle that the upgrade widgets act on: the catalogue's current one.
struct UpgradeTarget {
    UpgradeTarget();
    // Makes the profile's vehicle the current one, and shows it as the career has it.
    static UpgradeTarget Begin();

    const VehicleEntry* entry;        // null when the catalogue has no current vehicle
    const VehicleUpgrades& upgrades;  // empty without a vehicle
    CareerVehicle* owned;             // null when the career does not own the vehicle

    static void ShowLevel(std::string_view type, int level);
    void ShowPackage(const UpgradeClass& package) const;
    bool IsPackageShown(const UpgradeClass& package) const;
};

// Whatever is selected next is for the vehicle that is shown now. The selection outlives its page, because
// the buttons that buy and sell it may stand on another one, such as a question.
void ClearUpgradeSelection();
bool IsUpgradeSelectedFor(const CareerVehicle& vehicle);
