// The widgets of profiles and controller files.
#include "screens/widgetfactory.h"

NewWidget CreateProfileWidget(WidgetType) { return nullptr; }  // not built yet
