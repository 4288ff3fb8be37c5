// The widgets of finding, hosting and running network games.
#include "screens/widgetfactory.h"

NewWidget CreateMultiplayerWidget(WidgetType) { return nullptr; }  // not built yet
