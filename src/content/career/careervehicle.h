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
    int32_t MoneySpent = 0;    // for the vehicle and its upgrades
    bool FreeVehicle = false;  // the career has got it from the mod as its starting vehicle

    // The player's settings for this vehicle. The first three have values that mean "not set yet".
    std::array<float, 2> Seat{10, 10}, Mirror{10, 10}, RearviewSize{-10, -10};
    std::array<float, 3> MirrorPhysical{}, MirrorLeft{0, 0, 1}, MirrorCenter{0, 0, 1}, MirrorRight{0, 0, 1};
    float FFBSteeringTorqueMult = 1;

    const VehicleEntry* GetEntry() const;  // null when the catalogue lacks the vehicle
    int32_t SaleValue() const;

    // --- upgrades: these functions cost nothing; buying and selling is up to `Career` ---
    std::span<const UpgradeType> GetUpgradeTypes() const;
    const UpgradeType* FindUpgradeType(std::string_view name) const;
    bool OwnsLevel(const UpgradeType* type, int level) const;
    bool CanSellUpgrade(const UpgradeType* type, int level) const;
    // True for a level that is owned but not installed.
    bool CanSelectUpgradeLevel(const UpgradeType* type, int level) const;
    bool SelectUpgradeLevel(const UpgradeType* type, int level);
    bool OwnsPackage(const UpgradeClass& package) const;
    bool HasPackageInstalled(const UpgradeClass& package) const;
    int32_t GetPackagePrice(const UpgradeClass& package) const;  // without the levels that are owned
    bool ApplyUpgradePackage(const UpgradeClass& package, bool checkOnly = false);

    void Write(SmartFile& file) const;
    bool Read(CareerReader& reader);  // false for a section without keys
};
