#include "world/sky/weathergfx.h"

#include "game/settings/plrfile.h"
#include "platform/system.h"
#include "scene/scene.h"
#include "world/editor/weatherbars.h"
#include "world/road/roadsurface.h"
#include "world/sky/mountedfiles.h"
#include "world/sky/raindrops.h"
#include "world/sky/skyrenderer.h"
#include "world/sky/sunocclusion.h"

WeatherGfx::WeatherGfx(Scene& trackScene) : scene(trackScene) {
    const auto& profile = *playerFile;
    switches = {profile.sunOcclusion, profile.rainDrops, profile.griplineSystem, profile.roadReflections,
                profile.environmentReflections};
    for (std::atomic<float>& level : dayLight) level = 1;
    weatherGfx = this;
}

WeatherGfx::~WeatherGfx() {
    Destroy();
    if (weatherGfx == this) weatherGfx = nullptr;
}

// --- set-up ---------------------------------------------------------------------------------------

void WeatherGfx::Setup(std::string_view resourceFolder, std::string_view skyFolder,
                       std::string_view rainFolder) {
    const std::string folder =
        std::string(skyFolder) + (platform::FolderExists(skyFolder) ? "\\" : "\\slresources\\");
    MountedFiles mounted;
    mounted.AddFolder(folder);
    for (const char* archive : {"weather.mas", "sky.mas"}) mounted.AddArchives(folder + archive);

    sunOcclusion = std::make_unique<SunOcclusion>();
    if (sunOcclusion->Init(*this, FindSun(resourceFolder)) != 0) sunOcclusion.reset();
    sky = std::make_unique<SkyRenderer>(*this);
    if (sky->Init(folder, sunOcclusion ? sunOcclusion->sunInstance : nullptr) != 0) sky.reset();
    if (sky && sunOcclusion) {
        sky->Update(0);
        sunOcclusion->sunDirection = sky->GetSunDirection();
        sunOcclusion->Update();
    }
    if (switches.rainDrops) {
        rain = std::make_unique<RainDrops>(scene);
        if (rain->Init(rainFolder) != 0) rain.reset();
    }
    wetRoad = std::make_unique<WetRoad>(scene);
    if (wetRoad->Init() != 0) wetRoad.reset();
    HookReflections();
}

Instance* WeatherGfx::FindSun(std::string_view resourceFolder) {
    Instance* const warped = scene.FindInstance("SUNWARP");
    if (warped || !useSunMesh) return warped;
    MountedFiles mounted;
    mounted.AddFolder(resourceFolder);
    if (Instance* sun = scene.CreateInstance("SUN", "sun.gmt", Instance::moveable);
        sun && !sun->meshes.empty()) {
        sun->meshes.front()->planeCount = 4;  // only the sides of the view hide it: no distance is too far
        sun->SetVisibility(1, 0);
    }
    return nullptr;  // `SunOcclusion::Init` then looks for the instance "SUN"
}

void WeatherGfx::HookReflections() {
    roadMapper = scene.FindReflectionMapper("reflectedenv");
    environmentMapper = scene.FindReflectionMapper("refmap0");
    for (const auto& mapper : scene.reflectionMappers) {
        if ((mapper.get() == roadMapper && !switches.roadReflections) ||
            (mapper.get() == environmentMapper && !switches.environmentReflections))
            mapper->Disable();
        else
            mapper->AddPreDrawCallback(SkyDrawCallback, this);
    }
}

void WeatherGfx::Restart() {
    if (sunOcclusion) sunOcclusion->SetShaderSwitch();
    if (sky) sky->Restart();
    CreateMaterialBar();
}

void WeatherGfx::Destroy() {
    ShowBars(false);
    platform::DeleteToolBar(materialBarName);
    sky.reset();
    sunOcclusion.reset();
    rain.reset();
    if (wetRoad) wetRoad->Clear();
    wetRoad.reset();
}

// --- each frame -----------------------------------------------------------------------------------

void WeatherGfx::Update(float step, double skyTime) {
    if (sky) sky->Update(skyTime);
    if (sunOcclusion) {
        sunOcclusion->sunDirection = sky ? sky->GetSunDirection() : Vec3{0, -1, 0};
        sunOcclusion->Update();
    }
    if (rain) rain->Update(step, reflectionCentre.instance ? &reflectionCentre.position : nullptr);
    if (wetRoad && switches.griplineSystem) wetRoad->ApplyManualValues();
    for (ReflectionMapper* mapper : {environmentMapper, roadMapper}) {
        if (!mapper) continue;
        if (mapper->trackingInstance != reflectionCentre.instance)  // setting it restarts the mapper's timer
            mapper->SetTrackingInstance(reflectionCentre.instance);
        mapper->flags |= ReflectionMapper::fixedPosition;
        mapper->position = reflectionCentre.position;
    }
}

void WeatherGfx::HookView(View& view, View* secondView) {
    if (sky) sky->HookView(view, secondView);
}
