// The player profile: its settings, its files and what they mean for a session.
#pragma once

#include <string>
#include <string_view>

#include "foundation/engineerror.h"
#include "game/settings/mpfile.h"
#include "game/settings/profilesettings.h"

class PlayerFile : public GameComponent, public ProfileSettings {
  public:
    PlayerFile();

    // --- game modes ---
    GameModeSettings& Current() { return mode[currentMode]; }  // the settings of the game mode in use
    const GameModeSettings& Current() const { return mode[currentMode]; }
    ProfileMode GetGameMode() const { return ProfileMode(settingsType.current); }
    bool UsesImperialUnits() const { return measurementUnits == 1; }
    // With `copy`, the settings kept for that mode replace those in use (`Current()`).
    void SetGameMode(ProfileMode gameMode, bool copy = true);
    void SetupQuickRace();
    void SetupTestDay();
    bool IsPracticeOnlyWeekend() const;
    int GetAidAllowance(DrivingAid aid) const;  // highest allowed level, 0 not allowed
    bool IsSafetyCarDisabled() const;

    // --- presets, whose entries are 0 once a single setting was changed by hand ---
    void ApplyBasicRules();
    void ApplyDifficulty();
    void ApplyDisplayPreset(int preset = -1);  // -1: the stored one

    // --- files ---
    void ParseCommandLine(std::string_view commandLine);
    // Loads the profile that the command line names, and makes it if it is missing. Without a name it loads
    // the one used last, else any other, else the defaults. False when the named one cannot be read or made.
    // The controller file and Multiplayer.ini are loaded and saved together with the profile.
    [[nodiscard]] bool LoadProfile();
    [[nodiscard]] bool LoadFile(std::string_view path);  // the path of a .PLR file below the user-data folder
    // The old file is replaced only once the new one is complete. True also when there is no profile yet.
    [[nodiscard]] bool Save();
    [[nodiscard]] bool CreateProfile(std::string_view name);
    void LoadCareer();
    [[nodiscard]] bool SaveCareerStatus();
    std::string GetCareerFile() const;  // empty without a profile, or when its mod is not the loaded one

    const std::string& GetProfileName() const { return profileName; }
    std::string GetProfileFolder() const;  // with a trailing back-slash; empty without a profile
    std::string GetUIFolder() const;       // with a trailing back-slash
    const std::string& GetDriverName() const;
    void SetVehicle(std::string_view file);
    const std::string& GetVehicleFilter() const { return Current().allowedVehicles; }
    void SessionEndAwards();

    bool useBuildFolder = true;  // until the menus' script was read once, it comes from the build folder
    bool firstProfile = false;   // nobody has played yet
    std::string scenePath;       // path of the current track's scene file

    // True with "+noplayer" or "+batch" on the command line: all cars are driven by the AI.
    bool noPlayer = false;

  private:
    void TakeSettings(const ProfileSettings& from);
    void ApplyCommandLine();
    void SetProfileName(std::string_view name);

    std::string profileName;  // the player's name with only the characters that file names may have
    std::string driverName;   // the player's name as he typed it
    std::string wantedProfile, commandLine;
};
inline PlayerFile* playerFile = nullptr;
