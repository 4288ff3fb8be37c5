/*
 * Applies the chosen kind of weather and lets the player script it. The kind is a setting of the
 * chosen game mode; loading it fills the shared `weatherSchedule`, whose node `CurrentWeatherNode`
 * the slice spin boxes read and write. A step on a value turns the setting to the player's own
 * plan, which is saved on Apply or before another kind is chosen. Edits that alter the shape of
 * the strips also raise `WeatherPlanChanges`.
 */
#include "screens/weather/weathersettings.h"

#include <algorithm>
#include <cmath>

#include "content/catalogue/trackcatalogue.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "game/settings/speedunit.h"
#include "screens/gamemessage.h"
#include "ui/timeofday.h"

namespace {

// Gives a reference, so that callers change the setting itself, in whichever mode is chosen at
// that moment.
PFLong& GetChosenWeather() { return GetChosenModeSettings().weather; }

std::string FormatWindSpeed(int32_t metresPerSecond) {
    // The plan holds whole metres per second and is converted just for show: 10 m/s reads 36.0 in
    // kilometres per hour.
    const SpeedUnit& unit = playerFile->UsesImperialUnits() ? milesPerHour : kilometersPerHour;
    return FormatText("%.1f %s", metresPerSecond * unit.perMeterPerSecond, TranslateText(unit.name).c_str());
}

}  // namespace

void LoadWeatherPlan() {
    const TrackEntry* track = GetCurrentTrackEntry();
    // Needs a name although nothing uses it: it has to live until the preset is applied.
    const FolderArchives archives(track ? StripToFolder(track->path) : "");  // the track's plan may lie there
    weatherSchedule.ApplyPreset(GetChosenWeather());
}

void SaveScriptedWeather() {
    const std::string path = WeatherSchedule::GetPlayerPlanPath();
    // Without a path for the plan nothing is written and no message appears; the message is for a
    // write that failed.
    if (GetChosenWeather() == WeatherSetting::playersPlan && !path.empty() && !weatherSchedule.Write(path))
        ShowGameMessage(TranslateText("The scripted weather cannot be saved"), false);
}

std::string DescribeTemperature(double celsius) {
    // Both scales meet at -40, hence the shift by 40: 20 degrees Celsius give 60 * 1.8 - 40 = 68.
    return FormatText("%d %s",
                      int(std::lround(playerFile->UsesImperialUnits() ? (celsius + 40) * 1.8 - 40 : celsius)),
                      TranslateText(playerFile->UsesImperialUnits() ? "F." : "C.").c_str());
}

// --- the kind of weather --------------------------------------------------------------------------

void Options_WeatherConditionsSpinBox::OnPageEnter() {
    Options_SpinBox::OnPageEnter();
    LoadWeatherPlan();
}

void Options_WeatherConditionsSpinBox::Step(bool up) {
    const int32_t next =
        SpinRange{WeatherSetting::sun, WeatherSetting::playersPlan}.Next(GetChosenWeather(), up);
    if (next == GetChosenWeather()) return;
    // Must come before the setting changes, because saving looks at the setting, and before the
    // load, which replaces the schedule.
    SaveScriptedWeather();
    GetChosenWeather().SetClamped(next);
    LoadWeatherPlan();
}

// The setting's value is the index of the string, so the constructor's list must keep the order of
// the values.
void Options_WeatherConditionsSpinBox::RefreshCaption() { SetText(GetString(GetChosenWeather())); }

void Options_WeatherNodeTypeSpinBox::Step(bool) {
    // With two states the direction does not matter. The count is raised because abstract nodes
    // take another number of pieces in the strips.
    weatherSchedule.abstractNodes = !weatherSchedule.abstractNodes;
    ++WeatherPlanChanges;
}

// --- the values of a node -------------------------------------------------------------------------

int32_t Options_WeatherSliceSpinBox::Get(WeatherSchedule::Field which) const {
    return weatherSchedule.GetNodeValue(CurrentWeatherNode, list, which);
}

void Options_WeatherSliceSpinBox::Set(int32_t value) const {
    weatherSchedule.SetNodeValue(list, CurrentWeatherNode, field, value);
}

// Relies on the sky types being ordered, with the dry ones first; stormy skies count as rainy too.
bool Options_WeatherSliceSpinBox::IsRaining() const { return Get(WeatherSchedule::sky) >= firstRainySky; }

// The chance of rain needs a rainy sky, and times need explicit nodes, since abstract ones stand
// for slots of the session.
bool Options_WeatherSliceSpinBox::CanChange() const {
    switch (field) {
        case WeatherSchedule::rainChange:
            return IsRaining();
        case WeatherSchedule::duration:
            return !weatherSchedule.abstractNodes;
        case WeatherSchedule::startTime:  // only the first node's can be set: the others follow it
            return !weatherSchedule.abstractNodes && CurrentWeatherNode == 0;
        default:
            return true;
    }
}

void Options_WeatherSliceSpinBox::Step(bool up) {
    using enum WeatherSchedule::Field;
    // Times move by a quarter of an hour, the unit of the strips, and percentages by 10.
    const int32_t step = field == startTime || field == duration    ? 15
                         : field == rainChange || field == humidity ? 10
                                                                    : 1;
    // The sum is made in 64 bits, so a value near the limits of `int32_t` stops there instead of
    // overflowing.
    Set(int32_t(std::clamp<int64_t>(int64_t(Get(field)) + (up ? step : -step), INT32_MIN, INT32_MAX)));
    // The duration decides how many pieces a node gets. The sky and the temperature are read
    // afresh at each drawing and need no rebuilding.
    if (field == duration) ++WeatherPlanChanges;
    GetChosenWeather().SetClamped(WeatherSetting::playersPlan);
    changed = true;
}

// Saves the changes when the page is left, because the next page reads the plan anew.
void Options_WeatherSliceSpinBox::Apply() {
    // The flag is cleared as it is read, so a second call without a step in between writes
    // nothing.
    if (std::exchange(changed, false)) SaveScriptedWeather();
}

void Options_WeatherSliceSpinBox::RefreshCaption() {
    constexpr int32_t certain = 100;
    SetVisible(true);
    SetDisabled(!CanChange());
    // Keeps the chance of rain in line with the sky, before the caption is made from it. A dry sky
    // forces 0 and a rainy one does not allow 0: when the sky turns rainy the chance jumps from 0
    // to 100, and so it does on a step down from 10.
    if (field == WeatherSchedule::rainChange && (!IsRaining() || Get(field) == 0))
        Set(IsRaining() ? certain : 0);
    SetText(FormatValue());
}

std::string Options_WeatherSliceSpinBox::FormatValue() const {
    const int32_t value = Get(field);
    const bool abstract = weatherSchedule.abstractNodes;
    switch (field) {
        case WeatherSchedule::startTime:
            return abstract ? std::string(GetNodeSlotName(CurrentWeatherNode)) : FormatMinutesOfDay(value);
        case WeatherSchedule::duration:
            return abstract ? "N/A" : FormatText("%d minutes", value);
        case WeatherSchedule::sky:
            return GetSkyTypeName(value);
        case WeatherSchedule::rainDensity:
            return std::string(GetRainDensityName(value));
        case WeatherSchedule::temperature:
            return DescribeTemperature(value);
        case WeatherSchedule::windSpeed:
            return FormatWindSpeed(value);
        case WeatherSchedule::windDirection:
            return std::string(GetWindDirectionName(value));
        // The chance of rain and the humidity, both percentages.
        default:
            return FormatText("%d%%", value);
    }
}
