// Head lights that come on by themselves, in the dark and in the wet.
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/weather/weather.h"
#include "world/weather/weathersample.h"

void Vehicle::UpdateAutoHeadlights() {
    constexpr float beforeTrackLights = 0.12f, hysteresis = 0.02f;
    const float level = GetNightLightThreshold() + beforeTrackLights - graphics->headlightOffset;
    const float light = GetAmbientLightLevel();
    const double wetness = GetPhysicsWeather().GetWetness();
    if ((light < level && weather->HasNightLights()) || wetness > graphics->headlightOffset)
        headlightsOn = true;
    else if (light > level + hysteresis && wetness == 0)
        headlightsOn = false;
    if (headlightsOn && engineSpeed == 0) headlightsOn = weather->HasNightLights() && IsInGarage();
}
