// The widgets of what the next session is made of, and the buttons that begin it.
#include "screens/widgetfactory.h"

NewWidget CreateSelectionWidget(WidgetType) { return nullptr; }  // not built yet
