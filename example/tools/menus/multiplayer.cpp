// Joining and hosting, and the pages of a session over the network.
#include "menus.h"

void AddMultiplayerPages(Menus&) {}
