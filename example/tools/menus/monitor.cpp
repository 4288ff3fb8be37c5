// What the player sees at the track while not driving.
#include "menus.h"

void AddMonitorPages(Menus& menus) { menus.AddPage(Section::monitor, "MONITORPAGE", "Times and places"); }
