// The sky's life. Its clock is in skyrenderer_timeofday.cpp, what it draws in skyrenderer_fogandclouds.cpp.
#include "world/sky/skyrenderer.h"

#include "foundation/tracelog.h"
#include "render/renderdevice.h"
#include "scene/scene.h"
#include "world/editor/weatherbars.h"
#include "world/sky/skydome.h"
#include "world/sky/skyresourceloader.h"
#include "world/sky/weathergfx.h"

SkyRenderer::SkyRenderer(WeatherGfx& weatherGraphics) : owner(weatherGraphics), scene(owner.scene) {
    fogMode = scene.GetFogMode() <= Scene::fogExp ? scene.GetFogMode() : Scene::fogNone;
}

SkyRenderer::~SkyRenderer() { Release(); }

int SkyRenderer::Init(std::string_view resourceFolder, Instance* sun) {
    atmosphere = std::make_unique<platform::Atmosphere>();
    if (const auto fault = atmosphere->Initialize(SkyResourceLoader(resourceFolder))) {
        TRACE(1, "There will be no sky: %s", fault->c_str());
        atmosphere.reset();
        return -1;
    }
    dome = std::make_unique<SkyDome>();
    atmosphere->SetToneMapping(true);
    mainView = scene.FindView("mainview");
    sunInstance = sun;
    turbidity = atmosphere->conditions.turbidity, visibility = atmosphere->conditions.visibility;
    hazeDepth = atmosphere->haze.depth, hazeDensity = atmosphere->haze.density;
    atmosphere->SetOption("sky-box-gamma", "1.80f");
    atmosphere->SetOption("sun-transmission-scale", "0.15f");
    atmosphere->SetOption("sun-scattered-scale", "0.65f");
    atmosphere->SetOption("air-mass-multiplier", "1.00f");

    // A summer's day, until the track names its own.
    owner.SetLocation(42.355, -83.46, 112.0);
    owner.SetTime({.year = 2007, .month = 6, .day = 16, .hour = 13, .minute = 24, .timeZone = -5.0});
    atmosphere->conditions.time = atmosphereTime = displayedTime = owner.GetTime();
    AddSecondsToLocalTime(atmosphereTime, -10);

    sunLight = scene.GetSun();
    InstallLeafWind();
    SetCameraAndDraw(mainView, false);
    dirty = true;
    if (scene.shadowMaps) scene.shadowMaps->diffusion = 0.25f;
    return 0;
}

void SkyRenderer::Release() {
    for (Shader* shader : std::exchange(leafShaders, {})) {
        VertexShader& vertex = *shader->passes[0].vertex;
        vertex.SetCallback(vertex.constants | userDefinedConstants, nullptr);
        renderDevice->ReleaseShader(shader);
    }
    LoadAmbientConstant(nullptr);
    dome.reset();
    atmosphere.reset();
}

void SkyRenderer::Restart() {
    forceResync = true;
    appliedOffset.reset();
}

// Without the sky the views clear their background, and the track's own sun shows.
void SkyRenderer::SetEnabled(bool on) {
    enabled = on;
    for (View* view : {mainView, secondView})
        if (view) view->SetFlag(View::clearAll, !on);
    if (sunInstance) on ? sunInstance->Hide() : sunInstance->Show();
}

void SkyRenderer::CreateBars() {
    if (atmosphere) CreateTimeBar(owner);
    if (!leafShaders.empty()) CreateWindBar(useGlobalLeafWind, leafWind);
    if (scene.shadowMaps) CreateShadowBar(scene);
}
