// The parts of the weather component that no other one needs to see.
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
    Climate climate;           // changed only outside `Game::Run`

    // --- simulation thread ---
    uint32_t physicsCursor = 0;
    struct Announcements {
        static constexpr double never = -std::numeric_limits<float>::max();
        float countdown = 0;  // s until the next check whether to send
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
    std::string dayName;  // the day for which the clouds were chosen
    CloudTextureSet clouds;
    NightLights nightLights;
    LightningLights lightning;
    DayNightSwitch dayAndNight;
    Instance* skyBox = nullptr;
    float baseFogDensity = 0;
    double lastSurfaceWater = -1;  // water on the road, by which the surfaces' sounds were last chosen
};

// Whether this instance makes the weather; the others follow its events.
[[nodiscard]] bool MakesOwnWeather();
