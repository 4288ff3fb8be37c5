// Seasons, standings and upgrades.
#include "menus.h"

void AddCareerPages(Menus&) {}
