// What the weather component is made of and nobody else needs to see.
#pragma once

#include <limits>
#include <string>

#include "world/weather/climate.h"
#include "world/weather/cloudtextureset.h"
#include "world/weather/nightlights.h"
#include "world/weather/weather.h"
#include "world/weather/weathertimeline.h"

struct Weather::Parts {
    static constexpr float largestTimeScale = 60;

    WeatherTimeline timeline;  // under the weather's lock
    Climate climate;           // changed outside Run alone

    // --- simulation thread ---
    uint32_t physicsCursor = 0;
    struct Announcements {
        static constexpr double never = -std::numeric_limits<float>::max();
        float countdown = 0;  // s to the next look
        bool cloudMapPending = false;
        double lastTime = never;  // s
        WeatherSample::Packed lastRecord{};
    } announcements;
    std::vector<LightningEvent> lightningScript;  // what is still to come

    // --- from received samples, for the main thread ---
    static constexpr float noNews = -1;
    std::atomic<float> receivedTimeScale{noNews}, receivedStartTime{noNews};

    // --- main thread ---
    uint32_t frameCursor = 0;
    std::string dayName;  // for which the clouds were chosen
    CloudTextureSet clouds;
    NightLights nightLights;
    LightningLights lightning;
    DayNightSwitch dayAndNight;
    Instance* skyBox = nullptr;
    float baseFogDensity = 0;
    double lastSurfaceWater = -1;  // at which the surfaces' sounds were switched
};

// This instance makes the weather; the others follow its events.
[[nodiscard]] bool MakesOwnWeather();
