// Reads a track's climate, and works out the date and the local time of a session there.
#include "world/weather/climate.h"

#include <cmath>
#include <cstdio>

#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "racecontrol/rules/rules.h"
#include "racecontrol/sessionrules.h"
#include "world/weather/clocktime.h"

namespace {

std::optional<double> FindNumber(const KeyValueNode& track, std::string_view key) {
    const std::string text(track.GetValue(key).value_or(""));
    char* end = nullptr;
    const double number = std::strtod(text.c_str(), &end);
    if (end == text.c_str() || !std::isfinite(float(number))) return std::nullopt;
    return number;
}

double WithinOrZero(double value, double limit) { return std::fabs(value) <= limit ? value : 0; }

Climate::Date ParseDate(std::string_view text) {
    constexpr std::string_view months[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                           "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
    Climate::Date date{.day = 1};
    char word[64];
    if (std::sscanf(std::string(text).c_str(), "%63s %9d , %9d", word, &date.day, &date.year) >= 2)
        for (size_t i = 0; i < std::size(months); ++i)
            if (StartsWithNoCase(word, months[i])) date.month = int32_t(i + 1);
    return date;
}

Climate::DaylightSaving ParseDaylightSaving(const std::string& text) {
    Climate::DaylightSaving period;
    std::sscanf(text.c_str(), " ( %f , %f , %9d , %9d", &period.startDay, &period.endDay, &period.firstYear,
                &period.lastYear);
    return period;
}

Climate::Date GoBack(Climate::Date date, int32_t days) {
    date.day -= days;
    if (date.day > 0) return date;
    if (--date.month == 0) date.month = 12, --date.year;
    date.day += DaysInMonth(date.month, date.year);
    return date;
}

}  // namespace

Climate Climate::Read(const KeyValueNode* track) {
    Climate climate;
    if (!track) return climate;
    const auto number = [&](std::string_view key) { return FindNumber(*track, key); };

    const double longitude = number("Longitude").value_or(0);
    climate.location = {WithinOrZero(number("Latitude").value_or(0), 90), WithinOrZero(longitude, 180),
                        number("Altitude").value_or(0)};
    climate.timeZone = WithinOrZero(number("TimezoneRelativeGMT").value_or(longitude / 15), 12);
    climate.raceDate = ParseDate(track->GetValue("RaceDate").value_or("July 5, 2007"));
    for (const auto& key : track->children)
        if (TextEqualNoCase(key->name, "DSTRange"))
            climate.daylightSaving.push_back(ParseDaylightSaving(key->value.value_or("")));

    const auto take = [&](std::string_view key, auto& value) {
        if (const auto found = number(key)) value = float(*found);
    };
    take("NightLightThreshold", climate.NightLightThreshold);
    take("FogDensityMult", climate.haze.FogDensityMult);
    take("TurbidityBase", climate.haze.TurbidityBase);
    take("TurbidityMult", climate.haze.TurbidityMult);
    take("HazeDepthBase", climate.haze.HazeDepthBase);
    take("HazeDepthMult", climate.haze.HazeDepthMult);
    take("SunApeture", climate.sunAperture);
    take("ShadowMinDiffusion", climate.shadowMinDiffusion);
    take("ShadowMaxDiffusion", climate.shadowMaxDiffusion);
    return climate;
}

// --- the date and the local time of a session -----------------------------------------------------

platform::LocalTime Climate::GetLocalTime(int32_t daysBeforeRace, float secondsAfterMidnight) const {
    constexpr int32_t firstGregorianYear = 1582;
    const Date date = GoBack(raceDate, daysBeforeRace);
    platform::LocalTime time;
    if (date.year >= firstGregorianYear) time.year = date.year;
    time.month = date.month;
    if (date.day >= 1 && date.day <= 31) time.day = date.day;
    time.timeZone = timeZone;
    time.daylightSaving = IsDaylightSaving(daylightSaving, date);
    SetTimeOfDay(time, secondsAfterMidnight);
    return time;
}

ClockTime ClockTime::Of(double secondsAfterMidnight) {
    const double hours = std::floor(secondsAfterMidnight / 3600), rest = secondsAfterMidnight - hours * 3600;
    const double minutes = std::floor(rest / 60);
    return {float(hours), float(minutes), float(rest - minutes * 60)};
}

void SetTimeOfDay(platform::LocalTime& time, float seconds) {
    const ClockTime clock = ClockTime::Of(seconds);
    if (clock.hours >= 0 && clock.hours < 24) time.hour = int32_t(clock.hours);
    if (clock.minutes >= 0 && clock.minutes < 60) time.minute = int32_t(clock.minutes);
    if (clock.seconds >= 0 && clock.seconds < 60) time.seconds = clock.seconds;
}

int32_t DaysInMonth(int32_t month, int32_t year) {
    constexpr int32_t days[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    if (month < 1 || month > 12) return -1;
    const bool leapYear = year % 4 == 0 && (year % 100 != 0 || year % 400 == 0);
    return days[month - 1] + (month == 2 && leapYear);
}

int32_t WeekdayIndex(std::string_view name) {
    constexpr std::string_view days[] = {"Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"};
    size_t index = 0;
    while (index < std::size(days) && !TextEqualNoCase(name, days[index])) ++index;
    return int32_t(index);
}

int32_t GetDaysBeforeRace() {
    const auto weekday = [](std::string_view key) { return WeekdayIndex(GetRuleText(key).value_or("")); };
    return (weekday("RaceDay") - weekday(GetSessionRuleKey("Day")) + 7) % 7;
}

// When several rules cover a year, the one for the fewest years holds.
bool IsDaylightSaving(const std::vector<Climate::DaylightSaving>& periods, const Climate::Date& date) {
    const Climate::DaylightSaving* chosen = nullptr;
    for (const auto& period : periods)
        if (period.firstYear <= date.year && date.year <= period.lastYear &&
            (!chosen || period.lastYear - period.firstYear <= chosen->lastYear - chosen->firstYear))
            chosen = &period;
    if (!chosen) return false;

    float day = float(date.day);
    for (int32_t month = 1; month < date.month; ++month) day += float(DaysInMonth(month, date.year));
    const bool begun = day >= chosen->startDay, ended = day >= chosen->endDay;
    return chosen->startDay <= chosen->endDay ? begun && !ended : begun || !ended;
}
