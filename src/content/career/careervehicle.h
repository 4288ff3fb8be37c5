// A vehicle that the player owns in a career, with its upgrades and the player's settings for it.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "vehicledata/upgrades/upgradelist.h"

class CareerReader;
struct UpgradeClass;
struct UpgradeType;
struct VehicleEntry;

struct CareerVehicle {
    int32_t ID = -1;
    std::string File, Skin;
    UpgradeList upgrades;
    int32_t MetersDriven = 0;
    int32_t MoneySpent = 0;    // on it and on its upgrades
    bool FreeVehicle = false;  // the mod's starting vehicle

    // As the player has set them for it; the first three begin unset.
    std::array<float, 2> Seat{10, 10}, Mirror{10, 10}, RearviewSize{-10, -10};
    std::array<float, 3> MirrorPhysical{}, MirrorLeft{0, 0, 1}, MirrorCenter{0, 0, 1}, MirrorRight{0, 0, 1};
    float FFBSteeringTorqueMult = 1;

    const VehicleEntry* GetEntry() const;  // none when the catalogue lacks it
    int32_t SaleValue() const;

    // --- upgrades that cost nothing; the others are the career's business ---
    std::span<const UpgradeType> GetUpgradeTypes() const;
    const UpgradeType* FindUpgradeType(std::string_view name) const;
    bool OwnsLevel(const UpgradeType* type, int level) const;
    bool CanSellUpgrade(const UpgradeType* type, int level) const;
    bool CanSelectUpgradeLevel(const UpgradeType* type, int level) const;  // owned, but not installed
    bool SelectUpgradeLevel(const UpgradeType* type, int level);
    bool OwnsPackage(const UpgradeClass& package) const;
    bool HasPackageInstalled(const UpgradeClass& package) const;
    int32_t GetPackagePrice(const UpgradeClass& package) const;  // of the levels that it lacks
    bool ApplyUpgradePackage(const UpgradeClass& package, bool checkOnly = false);

    void Write(SmartFile& file) const;
    bool Read(CareerReader& reader);  // false for a section without keys
};
