// What is seen of the weather on one loaded track: sky and clouds, the sun behind them, rain and the wet
// road. It keeps the place and the local time that they are shown for. Main thread, unless said otherwise.
#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <string_view>

#include "platform/sky.h"

class Instance;
class RainDrops;
class ReflectionMapper;
class Scene;
class SkyRenderer;
class SunOcclusion;
class View;
class WetRoad;

class WeatherGfx {
  public:
    struct Switches {  // of the player's profile
        bool sunOcclusion = true, rainDrops = true, griplineSystem = true;
        bool roadReflections = true, environmentReflections = true;
    };
    struct ReflectionCentre {
        Vec3 position;
        Instance* instance = nullptr;
    };

    explicit WeatherGfx(Scene& trackScene);  // takes the switches from the profile
    ~WeatherGfx();
    WeatherGfx(const WeatherGfx&) = delete;
    WeatherGfx& operator=(const WeatherGfx&) = delete;

    Scene& scene;
    Switches switches;
    bool useSunMesh = false;  // a track without a sun gets the one of "sun.gmt"
    bool barsShown = false;   // the mouse is there for the weather's tool bars
    // Sky, sun occlusion, rain and wet road: each is absent when it could not be set up.
    std::unique_ptr<SkyRenderer> sky;
    std::unique_ptr<SunOcclusion> sunOcclusion;
    std::unique_ptr<RainDrops> rain;
    std::unique_ptr<WetRoad> wetRoad;
    ReflectionCentre reflectionCentre;

    // The folders of the sun's mesh, of the sky's files and of the rain's picture.
    void Setup(std::string_view resourceFolder, std::string_view skyFolder, std::string_view rainFolder);
    void Restart();  // at the start of a session
    void Destroy();  // to be called while the scene exists
    // The frame's time step, and the time since the session's start as the sky counts it; both in s.
    void Update(float step, double skyTime);
    void HookView(View& view, View* secondView = nullptr);  // the views get the sky behind their scene

    void ShowBars(bool show);  // the tool bars of sky and road
    [[nodiscard]] bool AreBarsOpen() const;

    void SetHdr(bool on) { hdr = on; }
    bool IsHdr() const { return hdr; }
    void SetSecondSwitch(bool on) { bloom = on; }  // bloom
    bool IsBloomOn() const { return bloom; }

    // Set the place first: the daylight is computed when the time is set.
    void SetLocation(double latitude, double longitude, double altitude);
    void SetTime(const platform::LocalTime& time);
    const platform::Location& GetLocation() const { return location; }
    const platform::LocalTime& GetTime() const { return localTime; }
    // The daylight, from 0 to 1, so many seconds after `GetTime`. Any thread.
    [[nodiscard]] float GetDayLight(double seconds) const;
    [[nodiscard]] Vec3 GetSunDirection(const platform::LocalTime& time);  // towards the sun
    [[nodiscard]] bool IsSunUp() const;  // asks the sky: the scene's first light may be the moon

  private:
    static constexpr size_t halfHours = 48;
    using DayLightTable = std::array<std::atomic<float>, halfHours + 2>;  // the last two repeat the first two

    Instance* FindSun(std::string_view resourceFolder);
    void HookReflections();

    bool hdr = false, bloom = false;
    ReflectionMapper *roadMapper = nullptr, *environmentMapper = nullptr;
    DayLightTable dayLight;
    platform::Ephemeris ephemeris;
    platform::Location location;
    platform::LocalTime localTime;
};

inline WeatherGfx* weatherGfx = nullptr;  // the one that exists

void AddSecondsToLocalTime(platform::LocalTime& time, int64_t seconds);
[[nodiscard]] platform::LocalTime GetLaterTime(platform::LocalTime time, double seconds);
