// The widgets that no other page needs, for makers of menus to look at.
#include "menus.h"

void AddWidgetGallery(Menus&) {}
