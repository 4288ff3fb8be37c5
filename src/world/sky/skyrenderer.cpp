// The sky's life and its time. What it draws is in skyrenderer_fogandclouds.cpp.
#include "world/sky/skyrenderer.h"

#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "platform/tweakbar.h"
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

// --- time -----------------------------------------------------------------------------------------

void SkyRenderer::Update(double skyTime) {
    if (!enabled || !atmosphere) return;
    frameTime = skyTime;
    AdvanceDisplayedTime();
    if (platform::FindToolBar(timeBarName)) platform::DefineToolBar(" TimeBar/Time" + GetTimeLabel());

    const double lag =
        std::abs(displayedTime.GetJulianDate(true) - atmosphereTime.GetJulianDate(true)) * 86400;
    const bool resync = lag > resyncThreshold || dirty;
    if (resync) {
        atmosphere->conditions.turbidity = std::clamp(turbidity, 1.8, 20.0);
        atmosphere->conditions.visibility = visibility;
        atmosphere->conditions.time = atmosphereTime = displayedTime;
    }
    if (resync || (mainView && mainView->flags & View::offscreenTarget)) {
        SetCameraAndDraw(mainView, false);
        ApplyLightColors();
    }
    // Telling the light makes every material work out its lighting anew.
    const Vec3 direction = -atmosphere->GetSunOrMoonDirection();
    if (sunLight && (resync || direction != sunDirection)) sunLight->SetDirection(direction);
    sunDirection = direction;
    dirty = false;
}

void SkyRenderer::AdvanceDisplayedTime() {
    if (std::exchange(appliedOffset, timeOffset) != timeOffset) owner.SetTime(owner.GetTime());
    displayedTime = GetLaterTime(owner.GetTime(), timeOffset * 60.0 + frameTime);
    if (std::exchange(forceResync, false))
        AddSecondsToLocalTime(displayedTime, std::llrint(-1 - resyncThreshold));
}

void SkyRenderer::ApplyLightColors() {
    scene.SetAmbientColorF(atmosphere->GetAmbientColor());
    if (sunLight) sunLight->SetColor(ColorKind::diffuse, atmosphere->GetSunOrMoonColor());
}

SkyRenderer::Clock SkyRenderer::GetDisplayedClock() const {
    return {float(displayedTime.hour), float(displayedTime.minute), float(displayedTime.seconds)};
}

float SkyRenderer::GetTimeOfDaySeconds() const {
    const Clock clock = GetDisplayedClock();
    return clock.hours * 3600 + clock.minutes * 60 + clock.seconds;
}

void SkyRenderer::SetTimeOfDaySeconds(float seconds) {
    const double hours = std::trunc(seconds / 3600.0), minutes = std::trunc((seconds - hours * 3600) / 60);
    const double rest = seconds - hours * 3600 - minutes * 60;
    platform::LocalTime time = displayedTime;
    if (hours >= 0 && hours <= 23) time.hour = int32_t(hours);
    if (minutes >= 0 && minutes <= 59) time.minute = int32_t(minutes);
    if (rest >= 0 && rest < 60) time.seconds = rest;
    timeOffset = 0;
    owner.SetTime(GetLaterTime(time, -frameTime));  // which is added to it again
}

std::string SkyRenderer::GetTimeLabel() const {
    return FormatText(" label='Time %02d:%02d:%05.2f'", displayedTime.hour + 1, displayedTime.minute,
                      displayedTime.seconds);
}
