// The widgets of the showroom.
#include "screens/showroom/vehicledisplay.h"
#include "screens/widgetfactory.h"

NewWidget CreateShowroomWidget(WidgetType type) {
    if (type == APP_Picture_VehicleDisplay) return std::make_unique<Options_VehicleDisplay>();
    if (type == APP_Picture_MainPageVehicleDisplay) return std::make_unique<Options_MainPageVehicleDisplay>();
    return nullptr;
}
