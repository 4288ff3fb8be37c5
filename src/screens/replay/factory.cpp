// The widgets of replays.
#include "screens/widgetfactory.h"

NewWidget CreateReplayWidget(WidgetType) { return nullptr; }  // not built yet
