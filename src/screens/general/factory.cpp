// The plain widgets: buttons, bars and read-outs that belong to no one topic.
#include "screens/widgetfactory.h"

NewWidget CreateGeneralWidget(WidgetType) { return nullptr; }  // not built yet
