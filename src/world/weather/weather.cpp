// The weather component's life, its steps, and what others ask of it.
#include "world/weather/weather.h"

#include "ai/path/aidatabase.h"
#include "camera/replay/replayman.h"
#include "content/catalogue/trackcatalogue.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/steward.h"
#include "scene/scene.h"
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

// Hides the track's own models of the sky: another sky is drawn in their place.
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
Weather::~Weather() { gfx.reset(); }  // first, because its wet road uses the other members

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
        gripline->BeginSession(float(physicsSample.GetSurfaceWater()));
        aiDatabase->UpdateAllRoadStates();
    } else {
        const std::lock_guard guard(lock);
        parts->timeline.samples.clear();
        // Until the host tells of the weather, the last session's rain must not count as this one's.
        for (WeatherSample::Zone& zone : physicsSample.zones)
            zone.rainDensity = zone.surfaceWater = zone.dampness = 0;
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

const WeatherSample& GetPhysicsWeather() { return weather ? weather->physicsSample : withoutGame; }
const WeatherSample& GetShownWeather() { return weather ? weather->frameSample : withoutGame; }

// --- the road -------------------------------------------------------------------------------------
void Weather::SetupGripline() { gripline->Setup(); }
void Weather::GriplineStep(double time, int phase) { gripline->Step(time, phase); }
void Weather::ReplayGriplineStep(int phase) { gripline->ReplayStep(phase); }
void Weather::ReceiveGripline(const GameEvent& event) { gripline->Receive(event); }
void Weather::AddRoadReflector(Instance& instance) { gripline->AddRoadReflector(instance); }
int Weather::FindMeshTriangles(const Mesh& mesh) const { return gripline->FindMeshTriangles(mesh); }

// --- the simulation step --------------------------------------------------------------------------

void Weather::SampleStep(double time) { SampleTimeline(physicsSample, parts->physicsCursor, time); }

void Weather::UpdateStep() {
    constexpr double day = 86400;  // s
    const double now = game->GetSimTime(), scaledTime = timeScale * now;
    timeOfDay = float(std::fmod(scaledTime + steward->rules.startTimeOfDay, day));
    ambientLightLevel = ComputeLightLevel(physicsSample, scaledTime);
    const bool damp = physicsSample.GetMaxDampness() > 0;
    if (damp) wetSeen = true;
    if (!MakesOwnWeather()) return;

    float& countdown = parts->announcements.countdown;
    countdown -= float(Game::stepLength);
    if (countdown < 0) {
        countdown = 1;
        if (damp && IsQualifyingOrRaceSession()) SetWetWeekend(true);
        Broadcast(now);
    }
    PlayLightningScript(now);
}

// Once it has rained in qualifying or the race, the weekend counts as wet, and a setup may be changed again:
// rain lifts a parc ferme that holds "unless it rains", but not a setup that the host imposes.
void Weather::SetWetWeekend(bool on) {
    constexpr int32_t unlessItRains = 2;
    const bool was = wetWeekend.exchange(on);
    if (on && !was && steward->rules.parcFerme == unlessItRains && !netComm->GetReceivedFixedSetup())
        game->RunOnMainThread(
            [] { setupSelection.ImposedSetupFreeSettings = SetupSelection::everythingFree; });
}

// --- the light of day -----------------------------------------------------------------------------

// The light of day under the four cells of clouds that are nearest to the track.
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

float GetAmbientLightLevel() { return weather ? weather->ambientLightLevel.load() : 1; }

float GetNightLightThreshold() { return weather ? weather->parts->climate.NightLightThreshold : 0; }
