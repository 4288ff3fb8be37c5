// How thick the rain falls before the camera, and how far one sees.
#include <algorithm>
#include <cmath>

#include "scene/scene.h"
#include "world/sky/raindrops.h"
#include "world/sky/skyrenderer.h"
#include "world/sky/weathergfx.h"
#include "world/weather/weatherparts.h"

namespace {

void ShowRain(RainDrops& drops, double density) {
    constexpr double faintest = 1.0 / 255;
    drops.Show(density >= faintest);
    if (density < faintest) return;
    const float strength = float(std::sqrt(density));
    drops.drawnCount = std::min(drops.particleCount, int32_t(std::lrint(2500 * strength)));
    drops.dropSize = 0.04f + 0.02f * strength;
    drops.fallSpeed = 7 + 1.5f * strength;
    drops.streakScale = 1.8f * drops.dropSize * drops.fallSpeed;
    drops.alphaScale = 0.07f * strength;
}

}  // namespace

void Weather::UpdateRainAndFog() {
    constexpr float grey = 0.57735f;  // as a colour of length 1
    if (gfx->rain) ShowRain(*gfx->rain, frameSample.GetRainDensity());

    const HazeFactors& haze = parts->climate.haze;
    const float murk = float(frameSample.GetDampness() + frameSample.GetRainDensity()) / 2;
    const float fog = parts->baseFogDensity + murk * haze.FogDensityMult;
    if (fog >= 0 && fog <= 1 && fog != gfx->scene.GetFogDensity()) gfx->scene.SetFogDensity(fog);
    if (SkyRenderer* sky = gfx->sky.get()) {
        sky->turbidity = haze.TurbidityBase + murk * haze.TurbidityMult;
        sky->hazeDepth = haze.HazeDepthBase + murk * haze.HazeDepthMult;
        sky->fogOverride = murk;
        sky->fogOverrideColor = {grey, grey, grey};
    }
}
