// The upgrades that a car's upgrade file offers: types with their levels, classes that bundle levels into
// packages, and what a car takes on single tracks.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "vehicledata/upgrades/upgradeconfig.h"

struct UpgradeToken {
    std::string name, value;
};

struct UpgradeLevel {
    std::string name, Picture, Description, MinimumClass;
    int Price = 0;
    int ClassScore = -1;  // negative: the price counts instead
    int IconLevel = 0;
    std::vector<UpgradeToken> tokens;
    std::vector<std::string> sfxLines, hdvLines, cpitLines;  // appended to the car's files
};

struct UpgradeType {
    std::string name;
    std::vector<std::string> instances;
    bool Incremental = false;  // a level includes those below it
    float ResaleValue = 0.5f;
    std::vector<UpgradeLevel> levels;  // the first one is the base
};

struct UpgradeClass {
    std::string name;
    UpgradeList aiList;  // the levels in the package of this class
    int packagePrice = 0;
    int MaxScoreForClass = -1;
};

class VehicleUpgrades {
  public:
    std::string DisplayClassOverride;
    int BaseVehiclePrice = -1, UnlockExperience = -1;  // -1: not given
    bool HasClassPackages = false;
    std::vector<UpgradeType> types;
    std::vector<UpgradeClass> classes;  // sorted by score
    std::vector<UpgradeConfig> trackConfigs;

    // Adds what the file and the track configurations beside it say. Its mistakes go to the trace log, but
    // only the first time that the program reads it.
    void Read(std::string_view fileName);

    const UpgradeType* FindType(std::string_view name) const;
    const UpgradeClass* FindClass(std::string_view name) const;
    const UpgradeConfig* FindTrackConfig(std::string_view trackName) const;

    int InstalledPrice(const UpgradeList& list) const;
    // The name of the class that fits the installed levels; "" without classes.
    std::string DetermineClass(const UpgradeList& list) const;

    // The installed levels are packed into few bytes: each type has as many bits as its levels need.
    static int BitsForLevelCount(int levels);
    void PackInstalled(std::span<uint8_t> bytes, const UpgradeList& list) const;
    void UnpackInstalled(std::span<const uint8_t> bytes, UpgradeList& list) const;

    // Copies of the car's physics or sound file with the lines of the installed levels behind them.
    bool WriteUpgradedFile(std::string_view output, const UpgradeList& list, std::string_view source) const;
    bool WriteUpgradedSoundFile(std::string_view output, const UpgradeList& list,
                                std::string_view source) const;

  private:
    class Reader;
    using Lines = std::vector<std::string> UpgradeLevel::*;
    bool WriteCopy(std::string_view output, const UpgradeList& list, std::string_view source,
                   Lines lines) const;
    void CheckTypes(std::string_view fileName, bool report);
    void SortClasses();
    void ReadTrackConfigs(std::string_view fileName);
};
