// The series, track and vehicle of the next race, as the profile names them.
#pragma once

#include <array>
#include <optional>
#include <string>

#include "game/settings/profilesettings.h"

class RaceChoice {
  public:
    explicit RaceChoice(const ProfileSettings& from) {
        for (size_t i = 0; i < entries.size(); ++i) values[i] = (from.*entries[i]).current;
    }
    void GiveTo(ProfileSettings& profile) const {
        for (size_t i = 0; i < entries.size(); ++i) (profile.*entries[i]).Set(values[i]);
    }
    const std::string& GetMod() const { return values[0]; }

  private:
    static constexpr std::array entries{&ProfileSettings::gameDescription,  &ProfileSettings::gameVersion,
                                        &ProfileSettings::season,           &ProfileSettings::sceneFile,
                                        &ProfileSettings::sceneDescription, &ProfileSettings::aiDatabaseFile,
                                        &ProfileSettings::vehicleFile,      &ProfileSettings::team,
                                        &ProfileSettings::playerLivery};
    std::array<std::string, entries.size()> values;
};

// While a replay or a season is open: they bring their own series, track and vehicle.
inline std::optional<RaceChoice> ownRaceChoice;
// Once neither is, the next race is again what the player had chosen for it.
void ReturnToOwnRace();
