// Whether a track's clocks are an hour ahead on a date.
#include "world/weather/climate.h"

// The rule that is meant for the fewest years holds.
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
