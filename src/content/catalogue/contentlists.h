// The lists of mods, teams, helmets and nationalities that the menus choose from.
#pragma once

#include <string_view>

void ListMods();
void ListTeams();
void ListHelmets();
void ListNationalities();

class ModManager {
  public:
    // Makes the mod current in the list, and with `load` loads it.
    bool FindModFile(std::string_view fileName, bool load);
};
inline ModManager modManager;
