// The date and the local time of a session, from those of the race.
#include "foundation/text.h"
#include "racecontrol/rules/rules.h"
#include "racecontrol/sessionrules.h"
#include "world/weather/climate.h"
#include "world/weather/clocktime.h"

namespace {

Climate::Date GoBack(Climate::Date date, int32_t days) {
    date.day -= days;
    if (date.day > 0) return date;
    if (--date.month == 0) date.month = 12, --date.year;
    date.day += DaysInMonth(date.month, date.year);
    return date;
}

}  // namespace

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
