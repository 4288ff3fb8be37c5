// The widgets that plan and tell the weather.
#include "screens/boundwidgets.h"
#include "screens/weather/conditions.h"
#include "screens/weather/weathersettings.h"
#include "screens/weather/weathertimeline.h"
#include "screens/widgetfactory.h"

// Single types are tested first, then families. Within a family the distance from its first type
// serves as an index, so the order of the enumerators must match that of the lists, the fields and
// the random flags. A type of another topic falls through to null.
NewWidget CreateWeatherWidget(WidgetType type) {
    using std::make_unique;
    using List = WeatherSchedule::List;
    if (type == APP_SpinBox_RaceCond_Weather) return make_unique<Options_WeatherConditionsSpinBox>();
    if (type == APP_SpinBox_Weather_NodeType) return make_unique<Options_WeatherNodeTypeSpinBox>();
    if (IsBetween(type, APP_SpinBox_Weather_Prac_Sky, APP_SpinBox_Weather_Race_Starttime)) {
        using enum WeatherSchedule::Field;
        // In the order in which one session's spin box types follow each other.
        constexpr WeatherSchedule::Field fields[] = {sky,           rainChange, rainDensity,
                                                     temperature,   humidity,   windSpeed,
                                                     windDirection, duration,   startTime};
        // The types run through the fields of one session before the next session begins. With
        // nine fields, number 11 gives list 1 and field 2, the rain density.
        const int number = type - APP_SpinBox_Weather_Prac_Sky;
        return make_unique<Options_WeatherSliceSpinBox>(List(number / fieldCount),
                                                        fields[number % fieldCount]);
    }
    if (IsBetween(type, APP_Selbox_WeatherSlicePicker_Prac, APP_Selbox_WeatherSlicePicker_Race))
        return make_unique<Options_WeatherSliceScroll>(List(type - APP_Selbox_WeatherSlicePicker_Prac));
    // The check box is bound to the session's own flag in the schedule.
    if (IsBetween(type, APP_CheckBox_Weather_Random_Practice, APP_CheckBox_Weather_Random_Race))
        return make_unique<Options_SettingCheckBox>(
            weatherSchedule.random[size_t(type - APP_CheckBox_Weather_Random_Practice)]);
    if (IsBetween(type, APP_TextValue_WeatherAmbientHeader, APP_TextValue_WeatherTrackTemp))
        return make_unique<Options_TextValueWeather>(type);
    return nullptr;
}
