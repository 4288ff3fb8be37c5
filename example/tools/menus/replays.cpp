// Saved replays, and watching them.
#include "menus.h"

void AddReplayPages(Menus&) {}
