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
#include "world/vidman.h"

namespace {

constexpr const char* tuningBars[] = {timeBarName, windBarName, shadowBarName, wetBarName};

}  // namespace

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
        sun->meshes.front()->planeCount = 4;  // no distance is too far
        sun->SetVisibility(1, 0);
    }
    return nullptr;  // it is found by its name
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

// --- tool bars ------------------------------------------------------------------------------------

void WeatherGfx::ShowBars(bool show) {
    if (show) {
        if (sky) sky->CreateBars();
        if (wetRoad || rain) CreateWetBar(*this);
        return;
    }
    for (const char* name : tuningBars) platform::DeleteToolBar(name);
    if (std::exchange(barsShown, false)) RequestMouseCursor(false);
}

bool WeatherGfx::AreBarsOpen() const { return std::ranges::any_of(tuningBars, platform::FindToolBar); }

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
        if (mapper->trackingInstance != reflectionCentre.instance)  // telling it starts its timer anew
            mapper->SetTrackingInstance(reflectionCentre.instance);
        mapper->flags |= ReflectionMapper::fixedPosition;
        mapper->position = reflectionCentre.position;
    }
}

void WeatherGfx::HookView(View& view, View* secondView) {
    if (sky) sky->HookView(view, secondView);
}

// --- place and time -------------------------------------------------------------------------------

void WeatherGfx::SetLocation(double latitude, double longitude, double altitude) {
    location = {latitude, longitude, altitude};
    if (!sky) return;
    if (platform::Atmosphere* atmosphere = sky->GetAtmosphere()) atmosphere->conditions.location = location;
    sky->dirty = true;
}

void WeatherGfx::SetTime(const platform::LocalTime& time) {
    localTime = time;
    const double offset = sky ? sky->timeOffset * 60.0 : 0;
    for (size_t i = 0; i < halfHours; ++i) {
        const float height = GetSunDirection(GetLaterTime(localTime, offset + double(i) * 1800)).y;
        dayLight[i] = std::clamp((height + 0.5f) * 0.8f, 0.0f, 1.0f);
    }
    for (size_t i = halfHours; i < dayLight.size(); ++i) dayLight[i] = dayLight[i - halfHours].load();
}

float WeatherGfx::GetDayLight(double seconds) const {
    const double place = seconds > 0 && std::isfinite(seconds) ? std::fmod(seconds, 86400) / 1800 : 0;
    const auto before = size_t(place);
    return std::lerp(dayLight[before].load(), dayLight[before + 1].load(), float(place - double(before)));
}

Vec3 WeatherGfx::GetSunDirection(const platform::LocalTime& time) {
    ephemeris.Update(time, location);
    return Vec3(ephemeris.sun);
}

bool WeatherGfx::IsSunUp() const {
    if (sky && sky->enabled && sky->GetAtmosphere()) return sky->GetAtmosphere()->GetEphemeris().sun.y > 0;
    return !scene.GetSun() || scene.GetSun()->GetDirection().y < 0;
}

// Far years borrow the calendar of a near one with as many days.
void AddSecondsToLocalTime(platform::LocalTime& time, int64_t seconds) {
    constexpr int32_t firstGregorianYear = 1582;
    const bool leap = time.year % 4 == 0 && (time.year % 100 != 0 || time.year % 400 == 0);
    const int32_t moved = time.year >= 1980 && time.year <= 2020 ? 0 : time.year - (leap ? 2004 : 2003);
    time.year -= moved;
    time.AddSeconds(seconds);
    time.year = std::max(time.year + moved, firstGregorianYear);
}

platform::LocalTime GetLaterTime(platform::LocalTime time, double seconds) {
    constexpr double longest = 1e10;
    if (!(std::abs(seconds) < longest)) return time;
    double whole = 0;
    const double fraction = std::modf(seconds, &whole);
    AddSecondsToLocalTime(time, int64_t(whole));
    if (const double sum = time.seconds + fraction; sum >= 0 && sum < 60) time.seconds = sum;
    return time;
}
