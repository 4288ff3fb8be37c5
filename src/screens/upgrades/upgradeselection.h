// What the upgrade widgets share: the vehicle that they act on, and the levels that the showroom shows it
// with.
#pragma once

#include <string_view>

struct CareerVehicle;
struct UpgradeClass;
struct VehicleEntry;
class VehicleUpgrades;

inline constexpr std::string_view classPackages = "CLASS PACKAGES";  // stands in place of an upgrade type

// The catalogue's current vehicle.
struct UpgradeTarget {
    UpgradeTarget();
    // Makes the profile's vehicle the current one, and shows it as the career has it.
    static UpgradeTarget Begin();

    const VehicleEntry* entry;        // may be none
    const VehicleUpgrades& upgrades;  // empty without one
    CareerVehicle* owned;             // may be none

    static void ShowLevel(std::string_view type, int level);
    void ShowPackage(const UpgradeClass& package) const;
    bool IsPackageShown(const UpgradeClass& package) const;
};

// What is selected from now on is for the vehicle that is shown. It outlives its page, as the buttons that
// trade it may stand on another, such as a question.
void ClearUpgradeSelection();
bool IsUpgradeSelectedFor(const CareerVehicle& vehicle);
