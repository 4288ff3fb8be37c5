// Choosing series, car, track and opponents, and the showroom.
#include "menus.h"

void AddContentPages(Menus&) {}
