// The widgets of careers and seasons.
#include "screens/widgetfactory.h"

NewWidget CreateCareerWidget(WidgetType) { return nullptr; }  // not built yet
