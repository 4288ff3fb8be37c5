// The widgets of a vehicle's upgrades.
#include "screens/widgetfactory.h"

NewWidget CreateUpgradeWidget(WidgetType) { return nullptr; }  // not built yet
