// The player's career with its seasons.
#pragma once

#include <string_view>

struct GameModeSettings;

class Career {
  public:
    void Reset();
    [[nodiscard]] bool Load(std::string_view fileName);
    [[nodiscard]] bool Save(std::string_view fileName) const;
    // The race settings of the current season.
    void StoreSeasonSettings(const GameModeSettings& settings);

    void AwardQualifying();
    void AwardRaceResult();
    void RecordCurrentSeasonRace();
    void UpdateTrackStats();  // at the end of a session
};

inline Career career;
