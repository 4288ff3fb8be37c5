// Reads a track's climate: its place on the globe, its calendar and its haze.
#include "world/weather/climate.h"

#include <cmath>
#include <cstdio>

#include "foundation/keyvalue.h"
#include "foundation/text.h"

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
