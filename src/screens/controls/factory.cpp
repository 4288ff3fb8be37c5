// The widgets of assigning and calibrating controls.
#include "screens/widgetfactory.h"

NewWidget CreateControlsWidget(WidgetType) { return nullptr; }  // not built yet
