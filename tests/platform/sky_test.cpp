/*
 * Compares the computed sky with known positions of sun and moon, and the colours of the air with
 * what day, night and haze should bring. Look gives the ephemeris for a time and place, Towards
 * turns an azimuth and elevation into a direction, and DegreesApart measures the angle between two
 * directions. For the atmosphere, MakeAir fills in the conditions and then begins a frame, after
 * which the light, ambient, horizon and fog values can be asked for.
 */
#include "platform/sky.h"

#include <gmock/gmock.h>

#include <numbers>

using platform::Atmosphere;
using platform::Ephemeris;
using platform::LocalTime;
using platform::Location;

namespace {

constexpr double degree = std::numbers::pi / 180;

Ephemeris Look(const LocalTime& time, const Location& location) {
    Ephemeris ephemeris;
    ephemeris.Update(time, location);
    return ephemeris;
}

// Both vectors must have length 1. Rounding can lift the product of equal directions slightly
// above 1, where acos would give NaN, so it is capped.
double DegreesApart(const Vec3d& a, const Vec3d& b) { return std::acos(std::min(Dot(a, b), 1.0)) / degree; }

// The axes are y up, z north and x east, with the azimuth running from north to east: azimuth 90
// at elevation 0 gives (1, 0, 0).
Vec3d Towards(double azimuth, double elevation) {
    const double level = std::cos(elevation * degree);
    return {level * std::sin(azimuth * degree), std::sin(elevation * degree),
            level * std::cos(azimuth * degree)};
}

TEST(Almanac, TheSunStandsWhereTheTablesHaveIt) {
    // Times end with the hours ahead of universal time and the flag for summer time; places are
    // latitude, longitude to the east and height. At noon on midsummer day the elevation is 90 -
    // 51.477 + 23.44 = 61.96 at Greenwich. The values leave out refraction, which lifts the sun by
    // about half a degree at the horizon, more than the 0.2 allowed.
    const struct {
        const char* name;
        LocalTime time;
        Location location;
        double azimuth, elevation;
    } cases[] = {{"Golden, the solar position report's example",
                  {2003, 10, 17, 12, 30, 30, -7},
                  {39.7425, -105.1786, 1830},
                  194.34,
                  39.87},
                 {"Greenwich, midsummer noon in summer time",
                  {2020, 6, 21, 13, 2, 0, 0, true},
                  {51.477, 0},
                  180,
                  61.96},
                 {"Sydney, midwinter noon", {2020, 6, 21, 11, 57, 0, 10}, {-33.87, 151.21}, 0, 32.69},
                 {"the equator, equinox morning", {2000, 3, 20, 6, 7, 30}, {0, 0}, 90, 0},
                 {"Tromso, midnight sun", {2020, 6, 21, 23, 46, 0, 1}, {69.65, 18.96}, 0, 3.09}};
    for (const auto& c : cases)
        EXPECT_LT(DegreesApart(Look(c.time, c.location).sun, Towards(c.azimuth, c.elevation)), 0.2) << c.name;
}

TEST(Almanac, TheMoonCoversTheSunAtTotalEclipses) {
    // These times are universal time. The two bodies coincide only if the moon is seen from the
    // place on the ground: seen from the centre of the earth it would be off by several tenths of
    // a degree here, far beyond the 0.05 allowed.
    const struct {
        const char* name;
        LocalTime time;
        Location location;
        double elevation;
    } cases[] = {{"Kentucky", {2017, 8, 21, 18, 25, 32}, {36.97, -87.67}, 63.9},
                 {"Romania", {1999, 8, 11, 11, 3, 4}, {45.08, 24.30}, 59.3},
                 {"Patagonia", {2020, 12, 14, 16, 13, 28}, {-40.34, -67.96}, 72.7}};
    for (const auto& c : cases) {
        const Ephemeris sky = Look(c.time, c.location);
        EXPECT_LT(DegreesApart(sky.sun, sky.moon), 0.05) << c.name;
        EXPECT_NEAR(std::asin(sky.moon.y) / degree, c.elevation, 0.3) << c.name;
        EXPECT_LT(sky.moonPhase, 0.001) << c.name;
    }
    const Ephemeris eclipsedMoon =
        Look({2018, 7, 27, 20, 21, 44}, {-18.97, 56.1});  // overhead near Mauritius
    // The phase runs from 0 at new moon to 1 at full moon, and an eclipsed moon is full.
    EXPECT_GT(eclipsedMoon.moonPhase, 0.999);
    EXPECT_LT(DegreesApart(eclipsedMoon.moon, {0, 1, 0}), 0.5);
}

TEST(LocalTime, CountsThroughTheCalendar) {
    LocalTime time{2011, 12, 31, 23, 59, 58.25};
    // Three seconds lead to 1.25 seconds into 1 January, and 59 days more to 29 February, as 2012
    // is a leap year. The quarter second is exact in binary, so the times can be compared for
    // equality.
    time.AddSeconds(59 * 86400 + 3);
    EXPECT_EQ(time, (LocalTime{2012, 2, 29, 0, 0, 1.25}));
    time.AddSeconds(-2);
    EXPECT_EQ(time, (LocalTime{2012, 2, 28, 23, 59, 59.25}));
    // Fifteen hours less two for the zone and one for summer time is noon in universal time, where
    // the Julian date is 2451545.0.
    const LocalTime epoch{2000, 1, 1, 15, 0, 0, 2, true};
    EXPECT_EQ(epoch.GetJulianDate(), 2451545.0);
    // With true, the date runs 65 seconds ahead of universal time. A double of this size resolves
    // about 0.00004 seconds, well within the tolerance.
    EXPECT_NEAR((epoch.GetJulianDate(true) - 2451545.0) * 86400, 65, 0.001);
}

// The conditions have to be in place before BeginFrame, so that the colours asked for afterwards
// belong to them.
Atmosphere MakeAir(int day, int hour, int minute, double turbidity = 2.4) {
    Atmosphere air;
    air.conditions = {
        .location = {47, 9, 400}, .time = {2007, 7, day, hour, minute, 0, 1}, .turbidity = turbidity};
    air.BeginFrame({0, 0, 1});
    return air;
}

TEST(Atmosphere, TheLightFollowsTheDayAndTheAir) {
    const Atmosphere noon = MakeAir(12, 12, 30), evening = MakeAir(12, 19, 50);
    const Vec3 high = noon.GetSunOrMoonColor(), low = evening.GetSunOrMoonColor();
    EXPECT_GT(high.z, 0.8);
    // The low sun has lost much more blue than red, so the ratio of the two falls. More turbid air
    // dims the blue at noon in the same way.
    EXPECT_LT(low.z / low.x, 0.6);
    EXPECT_LT(MakeAir(12, 12, 30, 10).GetSunOrMoonColor().z, high.z - 0.1);
    EXPECT_GT(noon.GetSkyLight({0, 1, 0}).z, 1.5 * noon.GetSkyLight({0, 1, 0}).x);
    EXPECT_LT(evening.GetAmbientColor().y, noon.GetAmbientColor().y);
    EXPECT_EQ(noon.GetStarLight(), 0);

    // Two nights of the same month. Without a moon there is no light with a direction, so its
    // colour is exactly zero and the stars have their full strength; the full moon takes over as
    // the source of light.
    const Atmosphere newMoon = MakeAir(14, 0, 30), fullMoon = MakeAir(30, 0, 30);
    EXPECT_EQ(newMoon.GetSunOrMoonColor(), Vec3());
    EXPECT_LT(newMoon.GetAmbientColor().y, 0.25);
    EXPECT_EQ(newMoon.GetStarLight(), 1);
    EXPECT_EQ(fullMoon.GetSunOrMoonDirection(), Vec3(fullMoon.GetEphemeris().moon));
    EXPECT_GT(fullMoon.GetSunOrMoonColor().y, 0.15);
}

TEST(Atmosphere, ToneMappedColorsStayOnTheScreenAllDayLong) {
    // Goes through all hours with air from clearer than natural to very hazy. The comparison also
    // fails for NaN, which a search for values out of range would let through.
    for (const double turbidity : {0.0, 2.4, 20.0})
        for (int hour = 0; hour < 24; ++hour) {
            const Atmosphere air = MakeAir(12, hour, 10, turbidity);
            for (const Vec3& color :
                 {air.GetSunOrMoonColor(), air.GetAmbientColor(), air.GetHorizonColor(75)})
                for (int i = 0; i < 3; ++i)
                    EXPECT_TRUE(color[i] >= 0 && color[i] <= 1) << turbidity << " at " << hour;
        }
}

TEST(Atmosphere, RefusesImpossibleFogAndHasItsOwnInBadVisibility) {
    Atmosphere air = MakeAir(12, 12, 0);
    // The first fog is valid; the next has a green above 1 and the last has no density. Both must
    // leave the first in force, hence the density of 0.01 below.
    air.SetFog({{0.5f, 0.5f, 0.5f}, 0.01});
    air.SetFog({{0.5f, 1.5f, 0.5f}, 0.02});
    air.SetFog({{0.5f, 0.5f, 0.5f}, 0});
    EXPECT_EQ(air.GetFog().density, 0.01);
    EXPECT_FALSE(air.GetOwnFog());
    air.conditions.visibility = 200;
    // At the distance of visibility 2 percent of the light remains, so for 200 the density is ln
    // 50 / 200, about 0.0196. The new visibility takes effect without another BeginFrame.
    EXPECT_NEAR(std::exp(-200 * air.GetOwnFog().value().density), 0.02, 0.001);
}

}  // namespace
