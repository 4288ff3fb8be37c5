// The screen manager of the menus.
#pragma once

#include <string_view>

#include "foundation/engineerror.h"

class Options_Screens : public GameComponent {
  public:
    void ParseCommandLine(std::string_view text);
};

inline Options_Screens* optionsScreens = nullptr;
