// Where and when a session takes place, and how the air there answers to rain: keys of the track's database.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "platform/sky.h"

class KeyValueNode;

// How fog and haze grow with the wetness, 0 to 1.
struct HazeFactors {
    float FogDensityMult = 0.0059f;
    float TurbidityBase = 2.4f, TurbidityMult = 0.25f;
    float HazeDepthBase = 0, HazeDepthMult = 1000;  // m
};

struct Climate {
    struct Date {
        int32_t year = 2007, month = 7, day = 5;
    };
    struct DaylightSaving {
        // Days of the year. `endDay` itself is not included, and may lie before `startDay`.
        float startDay = 1, endDay = 1;
        int32_t firstYear = -1, lastYear = 100000;
    };

    platform::Location location;  // a coordinate that lies off the globe stays 0
    Date raceDate;
    double timeZone = 0;  // hours
    std::vector<DaylightSaving> daylightSaving;
    float NightLightThreshold = 0.5f;
    HazeFactors haze;
    std::optional<float> sunAperture, shadowMinDiffusion, shadowMaxDiffusion;

    [[nodiscard]] static Climate Read(const KeyValueNode* track);  // null gives the defaults
    [[nodiscard]] platform::LocalTime GetLocalTime(int32_t daysBeforeRace, float secondsAfterMidnight) const;
};

[[nodiscard]] bool IsDaylightSaving(const std::vector<Climate::DaylightSaving>& periods,
                                    const Climate::Date& date);
void SetTimeOfDay(platform::LocalTime& time, float seconds);  // ignores an hour outside the day

[[nodiscard]] int32_t DaysInMonth(int32_t month, int32_t year);  // -1 for no month
[[nodiscard]] int32_t WeekdayIndex(std::string_view name);       // Monday 0; Sunday, or anything else, 6
[[nodiscard]] int32_t GetDaysBeforeRace();                       // of the current session, 0 to 6
