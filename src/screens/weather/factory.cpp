// The widgets of the weather of a race weekend.
#include "screens/widgetfactory.h"

NewWidget CreateWeatherWidget(WidgetType) { return nullptr; }  // not built yet
