// The widgets of boxes of settings, carousels of HUDs and menus, and plain lists of choices.
#include "screens/widgetfactory.h"

NewWidget CreateListWidget(WidgetType) { return nullptr; }  // not built yet
