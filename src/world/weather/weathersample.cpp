// A weather sample between two others.
#include "world/weather/weathersample.h"

#include <algorithm>

namespace {

using Clouds = WeatherSample::Clouds;

double Blend(double a, double b, double share) { return a + share * (b - a); }

// Goes from a to b the shorter way round, so that a position that has jumped back by its period moves on
// smoothly.
double BlendDrift(double a, double b, double share, double period) {
    // With a period of 12000, going from 11900 to 100 gives -11800, which becomes +200: halfway is
    // 12000, not 6000. The result may lie a little outside the period, since it is not wrapped
    // again.
    double way = b - a;
    if (way > period / 2) way -= period;
    if (way < -period / 2) way += period;
    return a + share * way;
}

}  // namespace

// Looks at all nine zones, so one damp zone is enough, while the other getters read the centre
// alone.
double WeatherSample::GetMaxDampness() const { return std::ranges::max(zones, {}, &Zone::dampness).dampness; }

void WeatherSample::Interpolate(const WeatherSample& earlier, const WeatherSample& later, double at) {
    // The two times must differ, as their distance is the divisor. The share is not clamped: a
    // time outside the pair would extrapolate.
    const double share = (at - earlier.time) / (later.time - earlier.time);
    time = at;

    const Clouds &from = earlier.clouds, &to = later.clouds;
    // Cloud types are labels and cannot be blended, so the earlier sample's hold until the later
    // one is reached.
    clouds.cells = from.cells;
    clouds.cirrus = from.cirrus;
    clouds.cirrusDrift = BlendDrift(from.cirrusDrift, to.cirrusDrift, share, Clouds::cirrusPeriod);
    clouds.gridOffsetU = BlendDrift(from.gridOffsetU, to.gridOffsetU, share, Clouds::gridPeriod);
    clouds.gridOffsetV = BlendDrift(from.gridOffsetV, to.gridOffsetV, share, Clouds::gridPeriod);

    for (const auto value :
         {&WeatherSample::windDirection, &WeatherSample::windSpeed, &WeatherSample::hazeLevel,
          &WeatherSample::airDensity, &WeatherSample::cloudDarkness, &WeatherSample::humidity,
          &WeatherSample::airTemperature})
        this->*value = Blend(earlier.*value, later.*value, share);
    for (size_t i = 0; i < zones.size(); ++i) {
        const Zone &a = earlier.zones[i], &b = later.zones[i];
        zones[i] = {Blend(a.rainDensity, b.rainDensity, share), Blend(a.surfaceWater, b.surfaceWater, share),
                    Blend(a.dampness, b.dampness, share),
                    Blend(a.trackTemperature, b.trackTemperature, share)};
    }
}
