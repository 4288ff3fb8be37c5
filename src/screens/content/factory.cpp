// The widgets of pickers, pictures and descriptions of the chosen content.
#include "screens/widgetfactory.h"

NewWidget CreateContentWidget(WidgetType) { return nullptr; }  // not built yet
