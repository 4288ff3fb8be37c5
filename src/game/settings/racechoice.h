// The series, track, vehicle and opponents of the next race, as the profile names them.
#pragma once

#include <array>
#include <optional>
#include <string>

#include "foundation/text.h"
#include "game/settings/profilesettings.h"

class RaceChoice {
  public:
    explicit RaceChoice(const ProfileSettings& from) {
        for (size_t i = 0; i < entries.size(); ++i) values[i] = (from.*entries[i]).current;
        for (size_t i = 0; i < modes.size(); ++i) opponents[i] = from.mode[modes[i]].allowedVehicles.current;
    }
    void GiveTo(ProfileSettings& profile) const {
        for (size_t i = 0; i < entries.size(); ++i) (profile.*entries[i]).Set(values[i]);
        for (size_t i = 0; i < modes.size(); ++i) profile.mode[modes[i]].allowedVehicles.Set(opponents[i]);
    }
    // Takes over the car that the player has chosen in somebody else's network game of the same series.
    void TakeVehicle(const ProfileSettings& from) {
        const RaceChoice now(from);
        const auto isSame = [&](size_t i) { return TextEqualNoCase(values[i], now.values[i]); };
        if (isSame(0) && isSame(2)) std::copy_n(now.values.begin() + 6, 3, values.begin() + 6);
    }
    const std::string& GetMod() const { return values[0]; }
    const std::string& GetVehicle() const { return values[6]; }

  private:
    static constexpr std::array entries{&ProfileSettings::gameDescription,  &ProfileSettings::gameVersion,
                                        &ProfileSettings::season,           &ProfileSettings::sceneFile,
                                        &ProfileSettings::sceneDescription, &ProfileSettings::aiDatabaseFile,
                                        &ProfileSettings::vehicleFile,      &ProfileSettings::team,
                                        &ProfileSettings::playerLivery};
    static constexpr std::array<size_t, 2> modes{grandPrixMode, multiplayerMode};
    std::array<std::string, entries.size()> values;
    std::array<std::string, modes.size()> opponents;
};

// What the player had chosen for his next race, while a replay, a season or somebody else's network game puts
// its own series, track and vehicle into the profile.
inline std::optional<RaceChoice> ownRaceChoice;
// Gives the profile the player's own choice back, once no replay, season or network game of others is open. A
// session that is loading can still become the player's own race, as long as it has no vehicles.
void ReturnToOwnRace(bool loadingWithoutVehicles = false);
