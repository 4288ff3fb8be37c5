// The widgets of the garage and its setups.
#include "screens/widgetfactory.h"

NewWidget CreateGarageWidget(WidgetType) { return nullptr; }  // not built yet
