// The widgets that choose the weather or script it node by node. They edit `weatherSchedule`; a scripted plan
// is kept in the profile's folder, one for each track.
#pragma once

#include <string>

#include "screens/settings/settingspinbox.h"
#include "world/weather/weatherschedule.h"

inline int32_t CurrentWeatherNode = 0;  // the node that the spin boxes edit
inline int32_t WeatherPlanChanges = 0;  // counted, so that the strips are built anew after each

// Loads the plan of the chosen weather for the chosen track. The present one may be another track's.
void LoadWeatherPlan();
void SaveScriptedWeather();  // does nothing unless scripted weather is chosen
[[nodiscard]] std::string DescribeTemperature(double celsius);  // in the player's units

class Options_WeatherConditionsSpinBox : public Options_SettingSpinBox {
  public:
    Options_WeatherConditionsSpinBox() {
        AddStrings({"Sunny", "Overcast", "Raining", "Default", "Scripted"});
    }

    void OnPageEnter() override;
    void Step(bool up) override;
    void RefreshCaption() override;
};

class Options_WeatherNodeTypeSpinBox : public Options_SettingSpinBox {
  public:
    void Apply() override { SaveScriptedWeather(); }
    void Step(bool up) override;
    void RefreshCaption() override { SetText(weatherSchedule.abstractNodes ? "Abstract" : "Explicit"); }
};

// One value of the current node. A step makes the weather a scripted one.
class Options_WeatherSliceSpinBox : public Options_SettingSpinBox {
  public:
    Options_WeatherSliceSpinBox(WeatherSchedule::List session, WeatherSchedule::Field value)
        : list(session), field(value) {}

    void Apply() override;
    void Step(bool up) override;
    void RefreshCaption() override;

  private:
    int32_t Get(WeatherSchedule::Field which) const;
    void Set(int32_t value) const;
    bool IsRaining() const;
    bool CanChange() const;
    std::string FormatValue() const;

    const WeatherSchedule::List list;
    const WeatherSchedule::Field field;
    bool changed = false;  // since the plan was saved
};
