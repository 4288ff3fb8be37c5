// The control assignments and device settings, kept in a controller file beside the player's profile.
#pragma once

#include <string_view>

#include "foundation/engineerror.h"
#include "game/settings.h"

class Controller : public GameComponent {
  public:
    SettingsList settings;

    void LoadForProfile(std::string_view folder);
    bool CreateFile(std::string_view folder, std::string_view name, bool reset);
    bool LoadForDevice();
    bool Save(std::string_view path = {});  // without a path the current file
};

inline Controller* controller = nullptr;
