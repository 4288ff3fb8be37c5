// The widgets of the monitor of a loaded session.
#include "screens/widgetfactory.h"

NewWidget CreateSessionWidget(WidgetType) { return nullptr; }  // not built yet
