// The player's career with its seasons.
#pragma once

#include <string>
#include <string_view>

#include "vehicledata/upgrades/upgradelist.h"

struct GameModeSettings;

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
    // The race settings of the current season.
    void StoreSeasonSettings(const GameModeSettings& settings);

    void AwardQualifying();
    void AwardRaceResult();
    void RecordCurrentSeasonRace();
    void UpdateTrackStats();  // at the end of a session
};

inline Career career;
