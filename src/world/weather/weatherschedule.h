// The planned weather of practice, qualifying and race, and its ".wet" files. Each session has a list of
// nodes, which are spread evenly over its length.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// The values of "Weather" in the player's profile.
struct WeatherSetting {
    enum : int32_t { sun, clouds, rain, tracksPlan, playersPlan, scripted, changing };
};

inline constexpr int32_t firstRainySky = 5, firstStormySky = 9;

struct WeatherNode {
    int32_t StartTime = 0, Duration = 0;  // minutes; the start counts from midnight
    int32_t Sky = 0;                      // see `GetSkyTypeName`
    int32_t RainChange = 0;               // the chance of rain, %
    int32_t RainDensity = 0;              // 0 light to 2 heavy
    int32_t Temperature = 0;              // degrees Celsius
    int32_t Humidity = 0;                 // %
    int32_t WindSpeed = 0;                // m/s
    int32_t WindDirection = 0;            // eighths of a turn from north

    bool operator==(const WeatherNode&) const = default;
};

class WeatherSchedule {
  public:
    enum List : int32_t { practice, qualifying, race, listCount };
    enum Field : int32_t {
        startTime,
        duration,
        sky,
        rainChange,
        rainDensity,
        temperature,
        humidity,
        windSpeed,
        windDirection,
        fieldCount
    };
    static constexpr size_t mostNodes = 256;  // of a list
    [[nodiscard]] static List GetSessionList(int32_t session);

    bool abstractNodes = false;  // the menus show the nodes as shares of the session, not by the clock
    std::array<std::vector<WeatherNode>, listCount> lists;
    std::array<bool, listCount> random{};  // a session draws new skies as it begins; not kept in files

    void SetDefaults();
    void ApplyPreset(int32_t setting);  // a `WeatherSetting`
    // Mind the order: `GetNodeValue` takes the node before the list, `SetNodeValue` the list before the node.
    [[nodiscard]] int32_t GetNodeValue(int32_t node, int32_t list, int32_t field) const;  // -1 for none
    void SetNodeValue(int32_t list, int32_t node, int32_t field, int32_t value);  // only values within range

    void PickSkies(List list);  // draws the skies and their rain

    // False when there is no such file. For a damaged file it writes a line into the trace log, sets the
    // defaults and returns false, too.
    [[nodiscard]] bool Read(std::string_view path);
    [[nodiscard]] bool Write(std::string_view path) const;
    // The paths for the current track; empty when there is none.
    [[nodiscard]] static std::string GetTrackPlanPath();
    [[nodiscard]] static std::string GetPlayerPlanPath();

    bool operator==(const WeatherSchedule&) const = default;
};
inline WeatherSchedule weatherSchedule;
[[nodiscard]] double GetRainLimit();  // 0 to 1: the heaviest rain that the current track allows

// --- as the menus show them ---
[[nodiscard]] std::string GetSkyTypeName(int32_t sky);  // translated
[[nodiscard]] std::string_view GetWindDirectionName(int32_t direction);
[[nodiscard]] std::string_view GetRainDensityName(int32_t density);
[[nodiscard]] std::string_view GetNodeFieldName(int32_t field);
[[nodiscard]] std::string_view GetNodeSlotName(int32_t slot);
