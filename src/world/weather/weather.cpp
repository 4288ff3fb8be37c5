// The weather component's life, and what others ask of it.
#include "world/weather/weather.h"

#include "ai/path/aidatabase.h"
#include "camera/replay/replayman.h"
#include "content/catalogue/trackcatalogue.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/steward.h"
#include "scene/scene.h"
#include "ui/options.h"
#include "vehicledata/setup/setupselection.h"
#include "world/road/gripline.h"
#include "world/sky/skyrenderer.h"
#include "world/sky/sunocclusion.h"
#include "world/sky/weathergfx.h"
#include "world/vidman.h"
#include "world/weather/weatherparts.h"
#include "world/weather/weatherschedule.h"

namespace {

const WeatherSample withoutGame;

double GetExpectedSessionLength() {
    constexpr double usualSpeed = 50;  // m/s
    const SessionTimes& times = steward->times;
    if (!game->IsRaceSession()) return double(times.phaseEnd) - times.phaseStart;
    return std::min<double>(times.raceTimeLimit,
                            double(steward->lapLimit) * aiDatabase->lap_length / usualSpeed);
}

double GetRainLimit() {
    const KeyValueNode* limit = FindKeyInTrees("LimitWeather", GetSeasonRacesNode(), FindSeasonNode());
    if (!limit) return 1;
    const double value = std::strtod(limit->value.value_or("").c_str(), nullptr);
    return std::isnan(value) ? 0 : value;
}

// For a session without a timeline.
WeatherSample MakeStartingSample(int32_t setting) {
    const double wetness = setting == WeatherSetting::rain ? 0.4 : 0;
    WeatherSample sample;
    sample.zones.fill({.surfaceWater = wetness, .dampness = wetness});
    return sample;
}

// The sky is drawn in their place.
void HideSkyModels(const Scene& scene, const Instance& skyBox) {
    for (const char* name : {"SUNRISE", "DAY", "SUNSET", "NIGHT", "SKY", "CLOUDY"})
        if (Instance* model = scene.FindInstance(name, &skyBox)) model->Hide();
}

float GetCloudLightFactor(uint8_t type) {
    constexpr float lowClouds[] = {0.8f, 0.85f, 0.9f, 0.95f};
    return type < WeatherSample::Clouds::firstCirrus ? lowClouds[type / 2] : 1;
}

}  // namespace

bool MakesOwnWeather() { return game->HasAuthority() && !replayMan->IsPlayingBack(); }

Weather::Weather() : gripline(std::make_unique<Gripline>()), parts(std::make_unique<Parts>()) {}
Weather::~Weather() { gfx.reset(); }  // its wet road uses the other members

// --- life -----------------------------------------------------------------------------------------
void Weather::Init() {
    TRACE(2, "Entered Weather::Init()");
    ClearLists();
    weatherSchedule.ApplyPreset(playerFile->Current().weather);
    parts->lastSurfaceWater = -1;
    wetWeekend = false;
    parts->baseFogDensity = vidMan->trackScene->GetFogDensity();

    const TrackEntry* track = GetCurrentTrackEntry();
    gfx = std::make_unique<WeatherGfx>(*vidMan->trackScene);
    gfx->SetHdr(config->UseHDRProcess);
    gfx->Setup(GetSkyResourceFolder(), GetSkyResourceFolder(), track ? StripToFolder(track->path) : "");

    ambientLightLevel = 1;
    parts->dayName.clear();
    parts->clouds.Reset();
}

void Weather::Restart() {
    TRACE(2, "Entered Weather::Restart()");
    Scene& scene = *vidMan->trackScene;
    ClearLists();
    scene.SetFogMode(Scene::fogExp);
    if (SkyRenderer* sky = gfx->sky.get()) {
        sky->fogMode = Scene::fogExp;
        sky->timeScale = steward->rules.timeScale;
    }

    if (MakesOwnWeather()) {
        BeginOwnWeather();
    } else {
        const std::lock_guard guard(lock);
        parts->timeline.samples.clear();
    }
    parts->physicsCursor = parts->frameCursor = 0;
    parts->receivedTimeScale = parts->receivedStartTime = Parts::noNews;
    timeOfDay = steward->rules.startTimeOfDay;
    wetSeen = false;

    parts->skyBox = scene.FindInstance("SKYBOXI");
    if (parts->skyBox) HideSkyModels(scene, *parts->skyBox);
    ApplyClimate();
    parts->nightLights = {};
    parts->lightning = {};
    parts->dayAndNight.Restart(*gfx);
}

void Weather::BeginOwnWeather() {
    const auto& settings = playerFile->Current();
    const float wanted = settings.timeScaledWeather ? steward->rules.timeScale : 1;
    timeScale = std::floor(std::clamp(wanted, 0.0f, Parts::largestTimeScale) * 4) / 4;  // as it can be sent
    if (gfx->sky) gfx->sky->timeScale = timeScale;  // every frame reads it back from there
    parts->announcements = {.cloudMapPending = true};

    if (parts->dayName != steward->rules.day) {
        parts->dayName = steward->rules.day;
        parts->clouds.ChooseTextures();
        parts->clouds.ApplyTextures(gfx->sky.get());
    }

    const WeatherSchedule::List list = WeatherSchedule::GetSessionList(game->GetSession());
    if (weatherSchedule.random[list]) weatherSchedule.DrawSkies(list);

    const std::lock_guard guard(lock);
    physicsSample = MakeStartingSample(settings.weather);
    BuildTimeline();
    uint32_t first = 0;
    parts->timeline.Sample(physicsSample, first, 0);  // a race may wait for the player before its first step
    frameSample = physicsSample;
}

void Weather::BuildTimeline() {
    const auto& nodes = weatherSchedule.lists[WeatherSchedule::GetSessionList(game->GetSession())];
    if (!nodes.empty()) {
        if (parts->timeline.BuildTimeline(nodes, GetExpectedSessionLength(), GetRainLimit()))
            AddChatOutputLine(TranslateText("Rainy weather limited due to track restrictions"));
        return;
    }
    const int32_t setting = playerFile->Current().weather;
    if (setting == WeatherSetting::scripted) return;
    const int showerStart = setting == WeatherSetting::clouds ? 300
                            : setting == WeatherSetting::rain ? 150
                                                              : 900;
    parts->timeline.BuildFixedTimeline(showerStart, setting == WeatherSetting::clouds);
    if (setting != WeatherSetting::sun) parts->lightningScript = MakeLightningScript(showerStart);
}

void Weather::ApplyClimate() {
    const Climate& climate = parts->climate = Climate::Read(GetSeasonRacesNode());
    if (SunOcclusion* sun = gfx->sunOcclusion.get()) {
        sun->aperture = climate.sunAperture.value_or(sun->aperture);
        sun->shadowMinDiffusion = climate.shadowMinDiffusion.value_or(sun->shadowMinDiffusion);
        sun->shadowMaxDiffusion = climate.shadowMaxDiffusion.value_or(sun->shadowMaxDiffusion);
    }
    gfx->SetLocation(climate.location.latitude, climate.location.longitude, climate.location.altitude);
    gfx->SetTime(climate.GetLocalTime(GetDaysBeforeRace(), steward->rules.startTimeOfDay));
    gfx->Restart();
}

void Weather::ClearLists() {
    parts->lightningScript.clear();
    parts->skyBox = nullptr;
}

void Weather::Post() {
    TRACE(2, "Entered Weather::Post()");
    parts->clouds.Reset();
    gripline->Release();
    if (gfx) gfx->Destroy();
    gfx.reset();
    ClearLists();
}

// --- the weather now ------------------------------------------------------------------------------
WeatherSample Weather::GetCurrentSample() const {
    const std::lock_guard guard(lock);
    return physicsSample;
}

void Weather::SampleTimeline(WeatherSample& sample, uint32_t& cursor, double time) const {
    const std::lock_guard guard(lock);
    parts->timeline.Sample(sample, cursor, time);
}

// Rain lifts a parc ferme that holds "unless it rains", but not a setup that the host imposes.
void Weather::SetWetWeekend(bool on) {
    constexpr int32_t unlessItRains = 2;
    const bool was = wetWeekend.exchange(on);
    if (on && !was && steward->rules.parcFerme == unlessItRains && !netComm->GetReceivedFixedSetup())
        game->RunOnMainThread(
            [] { setupSelection.ImposedSetupFreeSettings = SetupSelection::everythingFree; });
}

// The light of day under the four cells that are nearest to the track.
float Weather::ComputeLightLevel(const WeatherSample& sample, double scaledTime) const {
    using Clouds = WeatherSample::Clouds;
    const Clouds& clouds = sample.clouds;
    const float alongU = float(clouds.gridOffsetU / Clouds::gridPeriod + 0.5);
    const float alongV = float(clouds.gridOffsetV / Clouds::gridPeriod + 0.5);
    const auto underRow = [&](int row) {
        return std::lerp(GetCloudLightFactor(clouds.Cell(row, 1)), GetCloudLightFactor(clouds.Cell(row, 2)),
                         alongV);
    };
    return (gfx ? gfx->GetDayLight(scaledTime) : 1) * std::lerp(underRow(1), underRow(2), alongU);
}

const WeatherSample& GetPhysicsWeather() { return weather ? weather->physicsSample : withoutGame; }
const WeatherSample& GetShownWeather() { return weather ? weather->frameSample : withoutGame; }
float GetAmbientLightLevel() { return weather ? weather->ambientLightLevel.load() : 1; }
float GetNightLightThreshold() { return weather ? weather->parts->climate.NightLightThreshold : 0; }

// --- the road -------------------------------------------------------------------------------------
void Weather::SetupGripline() { gripline->Setup(); }
void Weather::GriplineStep(double time, int phase) { gripline->Step(time, phase); }
void Weather::ReplayGriplineStep(int phase) { gripline->ReplayStep(phase); }
void Weather::ReceiveGripline(const GameEvent& event) { gripline->Receive(event); }
void Weather::AddRoadReflector(Instance& instance) { gripline->AddRoadReflector(instance); }
int Weather::FindMeshTriangles(const Mesh& mesh) const { return gripline->FindMeshTriangles(mesh); }
