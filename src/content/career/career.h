// The player's career with its seasons.
#pragma once

#include <string>
#include <string_view>

#include "vehicledata/upgrades/upgradelist.h"

struct GameModeSettings;
class VehicleSlot;
struct VehicleEntry;

// A vehicle that the player owns.
struct CareerVehicle {
    std::string File, Skin;
    UpgradeList upgrades;
};

class Career {
  public:
    void Reset();
    [[nodiscard]] bool Load(std::string_view fileName);
    [[nodiscard]] bool Save(std::string_view fileName) const;
    [[nodiscard]] const CareerVehicle* FindVehicle(std::string_view file) const;  // none when not owned
    [[nodiscard]] bool HasUnlocked(const VehicleEntry& vehicle) const;  // by experience, where that counts
    [[nodiscard]] bool MayDrive(const VehicleEntry& vehicle) const;     // owns or admits it
    void SetUpgradedClasses(bool on);  // the owned vehicles carry the classes that their upgrades give them
    void CheckVehiclesInCatalogue();   // after it was built anew
    // The race settings of the current season.
    void StoreSeasonSettings(const GameModeSettings& settings);

    void CountRaceStart();
    void AccumulateRaceStats();
    void AwardQualifying();
    void AwardRaceResult();
    void RecordCurrentSeasonRace();
    void UpdateTrackStats();  // at the end of a session
};

inline Career career;

// What the driver earns in the current session: for that place in its class, or for its place overall.
[[nodiscard]] float ScoringPoints(const VehicleSlot& slot, int classPlace = -1);
