// The calendar, and the places of sun, moon and stars as ERFA works them out.
#include <erfa.h>
#include <erfam.h>

#include <algorithm>
#include <chrono>

#include "platform/sky.h"

namespace platform {

namespace {

// Stays a 64-bit number, so the product of days and seconds in AddSeconds is worked out in 64
// bits.
constexpr int64_t secondsOfDay = 86400;

// Days since 1970. A day beyond the end of its month counts into the next.
int64_t CountDays(const LocalTime& time) {
    using namespace std::chrono;
    // A year or month out of range is pulled to the nearest valid one, so month 13 counts as
    // December. The day isn't clamped: 31 April gives 1 April plus 30 days, which is 1 May.
    const sys_days first = year(std::clamp(time.year, 1, 9999)) / std::clamp(time.month, 1, 12) / 1;
    return int64_t(first.time_since_epoch().count()) + time.day - 1;
}

Vec3d ToVector(const double (&v)[3]) { return {v[0], v[1], v[2]}; }

}  // namespace

// Goes through whole seconds since 1970 and back, so carries into minutes, days, months and leap
// days come from the calendar types. The time zone and daylight saving stay as they are.
void LocalTime::AddSeconds(int64_t count) {
    using namespace std::chrono;
    const double whole = std::floor(seconds);
    const sys_seconds moment{std::chrono::seconds(CountDays(*this) * secondsOfDay + hour * int64_t(3600) +
                                                  minute * int64_t(60) + int64_t(whole) + count)};
    // Rounds down even before 1970: one second before it falls on day -1, at 23:59:59.
    const sys_days midnight = floor<days>(moment);
    const year_month_day date(midnight);
    const hh_mm_ss clock(moment - midnight);
    year = int(date.year()), month = int32_t(unsigned(date.month())), day = int32_t(unsigned(date.day()));
    hour = int32_t(clock.hours().count()), minute = int32_t(clock.minutes().count());
    // The fraction was kept out of the whole-second sum and returns unchanged.
    seconds = double(clock.seconds().count()) + (seconds - whole);
}

double LocalTime::GetJulianDate(bool terrestrial) const {
    constexpr double dateOf1970 = 2440587.5, clockLead = 65;
    // Takes local time back to universal time. The result may be negative: 00:30 in zone 1 with
    // daylight saving gives -2 hours, so -5400 seconds, which reaches into the day before.
    const double hours = hour - timeZone - (daylightSaving ? 1 : 0);
    const double sinceMidnight = hours * 3600 + minute * 60.0 + seconds + (terrestrial ? clockLead : 0);
    return dateOf1970 + double(CountDays(*this)) + sinceMidnight / secondsOfDay;
}

void Ephemeris::Update(const LocalTime& time, const Location& location) {
    const double universal = time.GetJulianDate(), terrestrial = time.GetJulianDate(true);
    double fromSun[2][3], fromBarycentre[2][3], toMoon[2][3], toEarth[3][3];
    eraEpv00(terrestrial, 0, fromSun, fromBarycentre);
    eraMoon98(terrestrial, 0, toMoon);
    eraC2t00b(terrestrial, 0, universal, 0, 0, 0, toEarth);

    const double latitude = location.latitude * ERFA_DD2R, longitude = location.longitude * ERFA_DD2R;
    const double sinLat = std::sin(latitude), cosLat = std::cos(latitude);
    const double sinLon = std::sin(longitude), cosLon = std::cos(longitude);
    // Each row is one local axis in coordinates fixed to the earth. At latitude 0 and longitude 0,
    // east is (0, 1, 0), up is (1, 0, 0) and north is (0, 0, 1).
    double eastUpNorth[3][3] = {{-sinLon, cosLon, 0},
                                {cosLat * cosLon, cosLat * sinLon, sinLat},
                                {-sinLat * cosLon, -sinLat * sinLon, cosLat}};
    for (int axis = 0; axis < 3; ++axis) {
        double amongStars[3];
        // Multiplies by the transpose, which turns an earth-fixed axis into one among the stars.
        // With these as columns, TransposeTimes leads from the stars to local axes.
        eraTrxp(toEarth, eastUpNorth[axis], amongStars);
        toStars.SetColumn(axis, ToVector(amongStars));
    }

    // The moon is near enough to be seen up to a degree lower than from the middle of the earth.
    constexpr double earthRadius = 6371000;
    const Vec3d observer{0, (earthRadius + location.altitude) / ERFA_DAU, 0};
    // ERFA gives the earth as seen from the sun, hence the minus sign.
    sun = toStars.TransposeTimes(-ToVector(fromSun[0])).Normalized();
    moon = (toStars.TransposeTimes(ToVector(toMoon[0])) - observer).Normalized();
    // Runs from 0 when sun and moon share a direction, through 0.5 at a right angle, to 1 when
    // they are opposite.
    moonPhase = (1 - Dot(sun, moon)) / 2;
}

}  // namespace platform
