// The widgets of the rules and sessions of a race weekend.
#include "screens/widgetfactory.h"

NewWidget CreateRulesWidget(WidgetType) { return nullptr; }  // not built yet
