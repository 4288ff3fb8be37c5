// Setting the car up.
#include "menus.h"

void AddGaragePages(Menus&) {}
