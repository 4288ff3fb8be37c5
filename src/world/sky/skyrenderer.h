// Keeps the atmosphere in step with the simulated time, makes its light the scene's, and draws it, with fog
// and cloud layers, behind what a view shows.
#pragma once

#include <array>
#include <deque>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/sky.h"

class Instance;
class Light;
class Mesh;
class Scene;
class Shader;
class SkyDome;
class View;
class WeatherGfx;
struct Matrix44;

// A flat cloud. It is unused while its mesh has the flag `Mesh::hidden`, as a new one has.
struct CloudLayer {
    float width = 20000, depth = 20000, altitude = 1000;  // m
    Mesh* mesh = nullptr;
};

struct LeafWind {
    float pitch = 0, yaw = 0, displacement = 0.02f, velocity = 0;
    std::array<float, 4> coefficients = {1, 3, 5, 25};
};

class SkyRenderer {
  public:
    struct Clock {
        float hours = 0, minutes = 0, seconds = 0;
    };
    enum CloudMode : uint32_t { upright = 1, reflected = 2 };

    explicit SkyRenderer(WeatherGfx& weatherGraphics);
    ~SkyRenderer();
    SkyRenderer(const SkyRenderer&) = delete;
    SkyRenderer& operator=(const SkyRenderer&) = delete;

    bool enabled = true;  // off: the scene keeps its light, and no view gets a sky
    // --- time
    float timeScale = 1;
    float resyncThreshold = 10;  // s that the atmosphere may lag behind
    int32_t timeOffset = 0;      // minutes
    bool dirty = true;           // the atmosphere gets time and air at the next update
    // --- air
    double turbidity = 0, visibility = 0;   // `visibility` in m
    double hazeDensity = 0, hazeDepth = 0;  // 1/m, m
    int32_t fogMode = 0;                    // a `Scene::FogMode`, but not `fogExp2`
    float fogOverride = 0;                  // 0 to 1: share of `fogOverrideColor` in the fog's hue
    Vec3 fogOverrideColor{0.5f, 0.5f, 0.5f};
    // --- clouds and wind
    float cloudIntensity = 0.25f;
    Instance* cloudInstance = nullptr;
    std::deque<CloudLayer> cloudLayers;
    bool useGlobalLeafWind = false;
    LeafWind leafWind;

    [[nodiscard]] int Init(std::string_view resourceFolder, Instance* sun);  // 0 for success, else -1
    void Release();
    void Restart();
    void Update(double skyTime);  // s by the sky's clock, since the session's start
    void HookView(View& view, View* second);
    void SetEnabled(bool on);
    void CreateBars();  // the owner deletes them

    // Loads "WCCLOUD.GMT" from the search paths; null when that fails. The record never moves.
    [[nodiscard]] CloudLayer* CreateCloudLayer();
    void DrawCloudLayers(View& view, CloudMode mode);
    void DrawSky(View& view);
    void ApplyFog(const View& view);

    platform::Atmosphere* GetAtmosphere() const { return atmosphere.get(); }
    const Vec3& GetSunDirection() const {
        return sunDirection;
    }  // the direction in which the light of sun or moon travels
    const Vec3& GetFogColor() const { return fogColor; }
    Clock GetDisplayedClock() const;
    float GetTimeOfDaySeconds() const;
    void SetTimeOfDaySeconds(float seconds);
    std::string GetTimeLabel() const;  // for the tool bar

  private:
    void AdvanceDisplayedTime();
    void ApplyLightColors();
    void SetCameraAndDraw(View* view, bool draw);
    void InstallLeafWind();
    void LeafWindPassCallback(const LeafWind& own) const;
    bool IsReflection(const View& view) const;

    WeatherGfx& owner;
    Scene& scene;
    Light* sunLight = nullptr;
    Instance* sunInstance = nullptr;
    View *mainView = nullptr, *secondView = nullptr;
    std::unique_ptr<platform::Atmosphere> atmosphere;
    std::unique_ptr<SkyDome> dome;
    std::vector<Shader*> leafShaders;
    Vec3 sunDirection{0, -1, 0}, fogColor;
    double frameTime = 0;  // s
    bool forceResync = false;
    std::optional<int32_t> appliedOffset = 0;  // none: the daylight must be computed again
    platform::LocalTime atmosphereTime, displayedTime;
};

// Draws the sky of `weatherGfx` before a view draws its scene. The user data are not used.
void SkyDrawCallback(View& view, void* weatherGraphics);
