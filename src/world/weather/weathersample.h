// The weather at one moment. The readers take the middle of the track's nine zones.
#pragma once

#include <array>

struct WeatherSample {
    struct Zone {
        double rainDensity = 0, surfaceWater = 0, dampness = 0;  // 0 to 1
        double trackTemperature = 293.15;                        // K
    };
    static constexpr int centre = 4;

    double time = -9.9e9;            // s of simulation time
    double airTemperature = 293.15;  // K
    std::array<Zone, 9> zones;

    double GetTrackTemperature() const { return zones[centre].trackTemperature; }
    double GetRainDensity() const { return zones[centre].rainDensity; }
    double GetSurfaceWater() const { return zones[centre].surfaceWater; }
    double GetDampness() const { return zones[centre].dampness; }
    double GetWetness() const { return (zones[centre].surfaceWater + zones[centre].dampness) / 2; }
};

// What the simulation step goes by: simulation thread, or under the step lock.
[[nodiscard]] const WeatherSample& GetPhysicsWeather();
// What the frame shows: main thread.
[[nodiscard]] const WeatherSample& GetShownWeather();
