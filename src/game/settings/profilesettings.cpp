#include "game/settings/profilesettings.h"

#include "foundation/text.h"

GameModeSettings::GameModeSettings(ProfileMode gameMode)
    : mode(gameMode),
      prefix(std::array{"CURNT ", "GPRIX ", "CHAMP ", "MULTI ", "RPLAY "}[size_t(gameMode)]),
      opponents(prefix + "Opponents", mode == grandPrixMode || mode == championshipMode ? 9 : 0, 0, 103) {}

ProfileSettings::ProfileSettings() {
    // The texts of the quick chats in a new profile. The last three have one, because their controls have
    // keys from the start.
    const std::array<const char*, 12> lines{"", "", "", "",          "",         "",
                                            "", "", "", "/vote yes", "/vote no", "/ping"};
    for (size_t i = 0; i < quickChat.size(); ++i)
        quickChat[i].Setup(FormatText("Quick Chat #%zu", i + 1), lines[i],
                           "What its control says in a network game");
    SettingsList::SetRegistering(nullptr);
}
