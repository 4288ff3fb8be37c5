/*
 * Turns a session's weather into short menu texts: a temperature, the state of the road, or a word
 * for the sky. The widget's type decides which text an update writes. The present conditions come
 * from the current sample and the coming ones from a sample moved along the timeline, and both go
 * through the same naming rule. `weather` and `game` must exist when a widget updates.
 */
#include "screens/weather/conditions.h"

#include <algorithm>

#include "foundation/text.h"
#include "foundation/units.h"
#include "game/game.h"
#include "screens/weather/weathersettings.h"
#include "world/sky/weathergfx.h"
#include "world/weather/weather.h"

namespace {

std::string DescribeRoad(const WeatherSample& sample) {
    // Up to this wetness the road counts as dry and the temperature stands alone.
    constexpr double damp = 0.05;
    const std::string temperature = DescribeTemperature(sample.GetTrackTemperature() - celsiusZero);
    if (sample.GetWetness() <= damp) return temperature;
    std::string word;
    // The hook may be null or know neither key; the English word serves then.
    const bool translated =
        translateHook && (translateHook("Wet", word) || translateHook("Wet Compound", word));
    return temperature + FormatText(" (%s)", translated ? word.c_str() : "Wet");
}

bool IsSunUp(double time) {
    WeatherGfx* gfx = weather->gfx.get();
    // Without sky graphics the sun counts as up, so a dry, open sky is named "Sunny".
    return !gfx || gfx->GetSunDirection(GetLaterTime(gfx->GetTime(), weather->GetTimeScale() * time)).y > 0;
}

std::string_view NameConditions(const WeatherSample& sample, double time) {
    using Clouds = WeatherSample::Clouds;
    const auto& cells = sample.clouds.cells;
    const auto open = size_t(std::ranges::count(cells, uint8_t(Clouds::none)));
    // Rain is tested first and so wins over the clouds.
    if (sample.GetRainDensity() > 0) return "Raining";
    // A partly cloudy sky leaves some five to nine cells open by chance, and does not count as overcast.
    return open <= cells.size() / 8 ? "Overcast" : IsSunUp(time) ? "Sunny" : "Clear";
}

// In a network game only the host knows the coming weather.
std::string_view NameConditionsAt(double time) {
    WeatherSample sample = weather->GetCurrentSample();
    // The search starts at the beginning of the timeline, and what the timeline leaves alone keeps
    // its present value.
    uint32_t cursor = 0;
    weather->SampleTimeline(sample, cursor, time);
    return NameConditions(sample, time);
}

}  // namespace

void Options_TextValueWeather::Update() {
    constexpr double projection = 900;  // s
    switch (type) {
        case APP_TextValue_WeatherAmbientHeader:
            return SetText("Ambient Temperature:");
        case APP_TextValue_WeatherTrackHeader:
            return SetText("Track Temperature:");
        case APP_TextValue_WeatherAmbientTemp:
            return SetText(DescribeTemperature(weather->GetCurrentSample().airTemperature - celsiusZero));
        case APP_TextValue_WeatherTrackTemp:
            return SetText(DescribeRoad(weather->GetCurrentSample()));
        case APP_TextValue_WeatherCurrent:
            return SetText(NameConditions(weather->GetCurrentSample(), game->GetSimTime()));
        default:
            // Types without a case of their own show the forecast: at 600 s into the session, the
            // conditions at 1500 s.
            return SetText(NameConditionsAt(game->GetSimTime() + projection));
    }
}
