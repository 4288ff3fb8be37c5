// Assigning and tuning the controls.
#include "menus.h"

void AddControlPages(Menus&) {}
