// Times of day as a 12-hour clock has them.
#include "ui/timeofday.h"

#include <cstdio>

#include "foundation/text.h"

namespace {

constexpr int longestClockText = 11;

std::string FormatClock(int hour, int minute, const std::string& seconds = {}) {
    const int shownHour = hour == 0 ? 12 : hour > 12 ? hour - 12 : hour;
    return CopyStringN(
        FormatText("%d:%02d%s %s", shownHour, minute % 60, seconds.c_str(), hour > 11 ? "PM" : "AM"),
        longestClockText);
}

}  // namespace

std::string FormatTimeOfDay(std::string_view text) {
    int hour = 0, minute = 0;
    float second = 0;
    const int count = std::sscanf(std::string(text).c_str(), "%9d:%9d:%f", &hour, &minute, &second);
    if (count < 1) return CopyStringN(text, longestClockText);
    return FormatClock(hour, minute, count == 3 ? FormatText(":%02.0f", second) : "");
}

std::string FormatMinutesOfDay(int minutes) { return FormatClock(minutes / 60, minutes); }
