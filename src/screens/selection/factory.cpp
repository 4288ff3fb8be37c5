// The widgets of what the next session is made of, and the buttons that begin it.
#include "screens/selection/circuitselectbutton.h"
#include "screens/widgetfactory.h"

NewWidget CreateSelectionWidget(WidgetType type) {
    switch (type) {
        case APP_Button_CircuitSelect:
            return std::make_unique<Options_CircuitSelectButton>();
        default:
            return nullptr;
    }
}
