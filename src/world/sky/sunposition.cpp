// Where the sun stands, by latitude, date and time, and how light the day is under it.
#include "scene/scene.h"
#include "world/sky/skyrenderer.h"
#include "world/sky/weathergfx.h"

void WeatherGfx::SetLocation(double latitude, double longitude, double altitude) {
    location = {latitude, longitude, altitude};
    if (!sky) return;
    if (platform::Atmosphere* atmosphere = sky->GetAtmosphere()) atmosphere->conditions.location = location;
    sky->dirty = true;
}

void WeatherGfx::SetTime(const platform::LocalTime& time) {
    localTime = time;
    const double offset = sky ? sky->timeOffset * 60.0 : 0;
    for (size_t i = 0; i < halfHours; ++i) {
        const float height = GetSunDirection(GetLaterTime(localTime, offset + double(i) * 1800)).y;
        dayLight[i] = std::clamp((height + 0.5f) * 0.8f, 0.0f, 1.0f);
    }
    for (size_t i = halfHours; i < dayLight.size(); ++i) dayLight[i] = dayLight[i - halfHours].load();
}

float WeatherGfx::GetDayLight(double seconds) const {
    const double place = seconds > 0 && std::isfinite(seconds) ? std::fmod(seconds, 86400) / 1800 : 0;
    const auto before = size_t(place);
    return std::lerp(dayLight[before].load(), dayLight[before + 1].load(), float(place - double(before)));
}

Vec3 WeatherGfx::GetSunDirection(const platform::LocalTime& time) {
    ephemeris.Update(time, location);
    return Vec3(ephemeris.sun);
}

bool WeatherGfx::IsSunUp() const {
    if (sky && sky->enabled && sky->GetAtmosphere()) return sky->GetAtmosphere()->GetEphemeris().sun.y > 0;
    return !scene.GetSun() || scene.GetSun()->GetDirection().y < 0;
}

// Years far from now borrow the calendar of a near year with as many days.
void AddSecondsToLocalTime(platform::LocalTime& time, int64_t seconds) {
    constexpr int32_t firstGregorianYear = 1582;
    const bool leap = time.year % 4 == 0 && (time.year % 100 != 0 || time.year % 400 == 0);
    const int32_t moved = time.year >= 1980 && time.year <= 2020 ? 0 : time.year - (leap ? 2004 : 2003);
    time.year -= moved;
    time.AddSeconds(seconds);
    time.year = std::max(time.year + moved, firstGregorianYear);
}

platform::LocalTime GetLaterTime(platform::LocalTime time, double seconds) {
    constexpr double longest = 1e10;
    if (!(std::abs(seconds) < longest)) return time;
    double whole = 0;
    const double fraction = std::modf(seconds, &whole);
    AddSecondsToLocalTime(time, int64_t(whole));
    if (const double sum = time.seconds + fraction; sum >= 0 && sum < 60) time.seconds = sum;
    return time;
}
