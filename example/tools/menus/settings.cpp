// Difficulty, display, video and sound.
#include "menus.h"

void AddSettingsPages(Menus&) {}
