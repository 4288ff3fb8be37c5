// Answers for what is not built yet: the pieces that stand here are missing.
#include "world/road/wetroad.h"
#include "world/sky/raindrops.h"
#include "world/sky/skyrenderer.h"
#include "world/sky/sunocclusion.h"
#include "world/sky/weathergfx.h"

class SkyDome {};

WeatherGfx::WeatherGfx(Scene& trackScene) : scene(trackScene) {}
WeatherGfx::~WeatherGfx() = default;
void WeatherGfx::Setup(std::string_view, std::string_view, std::string_view) {}
void WeatherGfx::Restart() {}
void WeatherGfx::Destroy() {}
void WeatherGfx::SetLocation(double, double, double) {}
void WeatherGfx::SetTime(const platform::LocalTime& time) { localTime = time; }
float WeatherGfx::GetDayLight(double) const { return 1; }
bool WeatherGfx::IsSunUp() const { return true; }
void WeatherGfx::Update(float, double) {}
void WeatherGfx::HookView(View&, View*) {}
SkyRenderer::~SkyRenderer() = default;
CloudLayer* SkyRenderer::CreateCloudLayer() { return nullptr; }
SkyRenderer::Clock SkyRenderer::GetDisplayedClock() const { return {}; }
RainDrops::~RainDrops() = default;
void RainDrops::Show(bool) {}
SunOcclusion::~SunOcclusion() = default;
SunOcclusion* GetSunOcclusion() { return nullptr; }
