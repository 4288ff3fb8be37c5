// How light it is on the track, by the hour and the clouds.
#include "world/sky/weathergfx.h"
#include "world/weather/weather.h"
#include "world/weather/weatherparts.h"

namespace {

float GetCloudLightFactor(uint8_t type) {
    constexpr float lowClouds[] = {0.8f, 0.85f, 0.9f, 0.95f};
    return type < WeatherSample::Clouds::firstCirrus ? lowClouds[type / 2] : 1;
}

}  // namespace

// The light of day under the four cells that are nearest to the track.
float Weather::ComputeLightLevel(const WeatherSample& sample, double scaledTime) const {
    using Clouds = WeatherSample::Clouds;
    const Clouds& clouds = sample.clouds;
    const float alongU = float(clouds.gridOffsetU / Clouds::gridPeriod + 0.5);
    const float alongV = float(clouds.gridOffsetV / Clouds::gridPeriod + 0.5);
    const auto underRow = [&](int row) {
        return std::lerp(GetCloudLightFactor(clouds.Cell(row, 1)), GetCloudLightFactor(clouds.Cell(row, 2)),
                         alongV);
    };
    return (gfx ? gfx->GetDayLight(scaledTime) : 1) * std::lerp(underRow(1), underRow(2), alongU);
}

float GetAmbientLightLevel() { return weather ? weather->ambientLightLevel.load() : 1; }

float GetNightLightThreshold() { return weather ? weather->parts->climate.NightLightThreshold : 0; }
