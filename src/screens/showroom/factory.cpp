// The widgets of the showroom.
#include "screens/widgetfactory.h"

NewWidget CreateShowroomWidget(WidgetType) { return nullptr; }  // not built yet
