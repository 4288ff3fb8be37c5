// The widgets of driving aids, display, sound, video and text inputs.
#include "screens/widgetfactory.h"

NewWidget CreateSettingsWidget(WidgetType) { return nullptr; }  // not built yet
