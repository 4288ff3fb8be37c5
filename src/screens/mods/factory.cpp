// The widgets of installing and picking mods.
#include "screens/widgetfactory.h"

NewWidget CreateModWidget(WidgetType) { return nullptr; }  // not built yet
