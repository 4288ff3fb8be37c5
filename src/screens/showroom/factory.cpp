// The widgets of the showroom.
#include "screens/showroom/vehicledisplay.h"
#include "screens/widgetfactory.h"

NewWidget CreateShowroomWidget(WidgetType type) {
    static constexpr WidgetMaker table[] = {
        {APP_Picture_VehicleDisplay, MakeGizmo<Options_VehicleDisplay>},
        {APP_Picture_MainPageVehicleDisplay, MakeGizmo<Options_MainPageVehicleDisplay>}};
    return MakeFromTable(table, type);
}
