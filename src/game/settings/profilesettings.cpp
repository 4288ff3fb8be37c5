#include "game/settings/profilesettings.h"

#include "foundation/text.h"

GameModeSettings::GameModeSettings(ProfileMode gameMode)
    : mode(gameMode),
      prefix(std::array{"CURNT ", "GPRIX ", "CHAMP ", "MULTI ", "RPLAY "}[size_t(gameMode)]),
      opponents(prefix + "Opponents", mode == grandPrixMode || mode == championshipMode ? 9 : 0, 0, 103) {}

ProfileSettings::ProfileSettings() { SettingsList::SetRegistering(nullptr); }
