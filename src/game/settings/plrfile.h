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
    GameModeSettings& Current() { return mode[currentMode]; }  // of the mode in use
    const GameModeSettings& Current() const { return mode[currentMode]; }
    ProfileMode GetGameMode() const { return ProfileMode(settingsType.current); }
    bool UsesImperialUnits() const { return measurementUnits == 1; }
    // With `copy` the mode's settings become the ones in use.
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
    // The profile named on the command line, which is made when there is none, or the one used last; else any
    // other; else the defaults. False when the named one cannot be read or made. With it come the controller
    // file and Multiplayer.ini; they are also saved with it.
    [[nodiscard]] bool LoadProfile();
    [[nodiscard]] bool LoadFile(std::string_view path);  // a .PLR file below the user-data folder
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

    bool useBuildFolder = true;  // the menus' script comes from the build folder until it was read once
    bool firstProfile = false;   // nobody has played yet
    std::string scenePath;       // of the current track

    // From the command line.
    bool noPlayer = false;

  private:
    void TakeSettings(const ProfileSettings& from);
    void ApplyCommandLine();
    void SetProfileName(std::string_view name);

    std::string profileName;  // as its files are named
    std::string driverName;   // the same as the player typed it
    std::string wantedProfile, commandLine;
};
inline PlayerFile* playerFile = nullptr;
