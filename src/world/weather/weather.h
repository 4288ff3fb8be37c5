// The weather of the loaded track: its course through the session, the light of day, and the owner of sky and
// wet road.
//
// The authority makes a timeline of samples and announces them one by one; a client and a replay build theirs
// from what they receive. The physics and the picture each take their own sample from it.
//
// Its life, its steps and the light of day are in weather.cpp. Beside that:
//   weather_frame.cpp, rainandfog.cpp: the work of a frame
//   sessionweather.cpp: which weather a session gets
//   weather_fromhost.cpp: what the authority sends, and the others receive
//   lightning.cpp: thunderstorms
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

#include "foundation/engineerror.h"
#include "world/weather/clocktime.h"
#include "world/weather/weathersample.h"

struct GameEvent;
class Gripline;
class Instance;
class Mesh;
class WeatherGfx;

class Weather : public GameComponent {
  public:
    Weather();
    ~Weather() override;

    // --- life ---
    void Init();
    void Restart();
    void SampleStep(double time);  // simulation thread, in `Game::StepA`: the physics get their sample
    void UpdateStep();             // simulation thread, in `Game::StepB`
    void UpdateFrame();            // main thread, every frame
    void UpdateSkyAndRain();       // main thread, before a frame is drawn
    void Post();

    // --- the weather now ---
    WeatherSample physicsSample;                           // simulation thread
    WeatherSample frameSample;                             // main thread
    [[nodiscard]] WeatherSample GetCurrentSample() const;  // a copy of `physicsSample`, for any thread
    // The caller keeps the cursor, which speeds up the search. Without a timeline the sample stays as it is.
    void SampleTimeline(WeatherSample& sample, uint32_t& cursor, double time) const;
    double GetShownWetness() const { return frameSample.GetWetness(); }  // 0 to 1
    bool HasRained() const { return wetSeen; }                           // in this session
    bool IsWetWeekend() const { return wetWeekend; }                     // wet from qualifying on
    void SetWetWeekend(bool on);

    // --- time and light ---
    float GetTimeOfDay() const { return timeOfDay; }  // s after midnight
    float GetTimeScale() const { return timeScale; }
    void SetStartTimeOfDay(float seconds);
    ClockTime GetDisplayedClock() const;  // main thread
    [[nodiscard]] float ComputeLightLevel(const WeatherSample& sample, double scaledTime) const;
    bool HasNightLights() const { return gfx != nullptr; }  // the track's lights follow daylight
    void SetLightning(float level);                         // 0 to 1, for one frame

    // --- events ---
    void ReceiveSample(const GameEvent& event);
    void ReceiveCloudMap(const GameEvent& event);
    void AnnounceClouds();  // simulation thread: the authority sends the clouds once more within a second
    void ReceiveGripline(const GameEvent& event);

    // --- sky and road ---
    std::unique_ptr<WeatherGfx> gfx;  // exists from `Init` to `Post`
    const std::unique_ptr<Gripline> gripline;
    void SetupGripline();                       // once the track's collision mesh is built
    void GriplineStep(double time, int phase);  // simulation thread, in `Game::StepB`; see `Gripline::Step`
    void ReplayGriplineStep(
        int phase);  // simulation thread, for each fiftieth of a second that a replay moves
    void AddRoadReflector(Instance& instance);  // with its children

    // The wet road's triangles, as the surface cells of their corners. The triangles of a mesh stand
    // together.
    std::vector<std::array<int32_t, 3>> wetTriangles;
    [[nodiscard]] int FindMeshTriangles(const Mesh& mesh) const;  // place in `wetTriangles`, -1: no road
    // What lies on each surface cell, 0 to 255: groove, marbles, water, and a spare value. Simulation thread.
    std::vector<std::array<uint8_t, 4>> roadCells;

  private:
    friend float GetAmbientLightLevel();
    friend float GetNightLightThreshold();
    struct Parts;  // weatherparts.h
    const std::unique_ptr<Parts> parts;

    mutable std::mutex lock;  // guards the timeline and the physics sample
    // Written by the simulation thread, read by any; the time scale also by the sky's tool bar.
    std::atomic<float> timeScale{1}, timeOfDay{0}, ambientLightLevel{1};
    std::atomic<bool> wetSeen{false}, wetWeekend{false};

    void BeginOwnWeather();
    void BuildTimeline();
    void ApplyClimate();
    void ClearLists();

    void Broadcast(double now);
    void PlayLightningScript(double now);

    void RefreshKitTime();
    void UpdateGraphics(double scaledTime);
    void SwitchSurfaceSounds();
    void UpdateRainAndFog();
};

inline Weather* weather = nullptr;

[[nodiscard]] float GetAmbientLightLevel();    // of the sky, 0 to 1
[[nodiscard]] float GetNightLightThreshold();  // the level at which the track switches its lights on
