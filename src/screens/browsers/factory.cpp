// The widgets of lists, trees and carousels of mods, vehicles and tracks.
#include "screens/widgetfactory.h"

NewWidget CreateBrowserWidget(WidgetType) { return nullptr; }  // not built yet
