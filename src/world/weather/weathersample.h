// The weather at one moment. Of the track's nine zones, the readers take the middle one.
#pragma once

#include <array>
#include <cstdint>

struct WeatherSample {
    struct Zone {
        double rainDensity = 0;
        double surfaceWater = 0, dampness = 0;  // all 0 to 1; the water dries quickly, the dampness slowly
        double trackTemperature = 293.15;       // K
    };
    static constexpr int centre = 4;

    // Low clouds are a grid of cells, high ones are three bands. Both drift. When new clouds come in, the
    // position jumps back by its period.
    struct Clouds {
        // Two types of each kind, from the darkest to the thinnest.
        enum Type : uint8_t { darkRain = 0, lightRain = 2, thickLower = 4, firstCirrus = 8, none = 12 };
        static constexpr int side = 4;
        static constexpr double cirrusPeriod = 16000, gridPeriod = 12000;  // m

        bool cirrusShift = false, rowShift = false, columnShift = false;  // the position jumped back
        double cirrusDrift = 0, gridOffsetU = 0, gridOffsetV = 0;         // m
        std::array<uint8_t, side * side> cells{none, none, none, none, none, none, none, none,
                                               none, none, none, none, none, none, none, none};
        std::array<uint8_t, 3> cirrus{none, none, none};

        uint8_t& Cell(int row, int column) { return cells[size_t(row * side + column)]; }
        uint8_t Cell(int row, int column) const { return cells[size_t(row * side + column)]; }
    };

    double time = -9.9e9;  // s of simulation time
    Clouds clouds;
    double windDirection = 0;        // radians
    double windSpeed = 0;            // m/s
    double hazeLevel = 0;            // 0 to 1
    double airDensity = 1.2;         // kg/m^3
    double cloudDarkness = 0.3;      // 0 to 1
    double humidity = 100;           // %
    double airTemperature = 293.15;  // K
    std::array<Zone, 9> zones;

    double GetTrackTemperature() const { return zones[centre].trackTemperature; }
    double GetRainDensity() const { return zones[centre].rainDensity; }
    double GetSurfaceWater() const { return zones[centre].surfaceWater; }
    double GetDampness() const { return zones[centre].dampness; }
    double GetWetness() const { return (zones[centre].surfaceWater + zones[centre].dampness) / 2; }
    double GetMaxDampness() const;

    // Becomes the weather at a time between the two samples.
    void Interpolate(const WeatherSample& earlier, const WeatherSample& later, double at);

    // --- as it is sent and recorded ---
    using Packed = std::array<uint8_t, 74>;
    struct Session {               // what travels with each sample
        float startTimeOfDay = 0;  // s after midnight, in quarters of an hour
        bool wetWeekend = false;
        float timeScale = 1;  // a multiple of a quarter
    };
    static constexpr double coldest = 247, hottest = 375;  // K: the limits of the message
    [[nodiscard]] Packed Pack(const Session& session) const;
    [[nodiscard]] bool Unpack(const Packed& packed, Session& session);  // false when the values make no sense
};

// The weather for the simulation step: simulation thread, or under the step lock.
[[nodiscard]] const WeatherSample& GetPhysicsWeather();
// The weather that is seen and heard in this frame: main thread.
[[nodiscard]] const WeatherSample& GetShownWeather();
