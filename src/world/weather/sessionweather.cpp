// Which weather a session gets: the player's choice, the schedule of the track, or chance.
#include "ai/driver/aidriver.h"
#include "ai/path/drivenlap.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "racecontrol/steward.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"
#include "world/sky/skyrenderer.h"
#include "world/sky/weathergfx.h"
#include "world/weather/weather.h"
#include "world/weather/weatherparts.h"
#include "world/weather/weatherschedule.h"

namespace {

// The lap time of the first loaded car. It is estimated, since the weather is made before the cars' speeds
// along the path are worked out.
double GetExpectedLapTime() {
    constexpr double usual = 60;  // s
    for (int i = 0; i < dynMan->GetActiveCount(); ++i)
        if (const VehicleSlot& slot = *dynMan->GetSlot(i); slot.vehicle->IsLoaded())
            if (const float time = EstimateDrivenLapTime(*slot.aiDriver); time > 0) return time;
    return usual;
}

double GetExpectedSessionLength() {
    const SessionTimes& times = steward->times;
    if (!game->IsRaceSession()) return double(times.phaseEnd) - times.phaseStart;
    return std::min<double>(times.raceTimeLimit, double(steward->lapLimit) * GetExpectedLapTime());
}

// The weather of a session that has no timeline.
WeatherSample MakeStartingSample(int32_t setting) {
    const double wetness = setting == WeatherSetting::rain ? 0.4 : 0;
    WeatherSample sample;
    sample.zones.fill({.surfaceWater = wetness, .dampness = wetness});
    return sample;
}

}  // namespace

void Weather::BeginOwnWeather() {
    const auto& settings = playerFile->Current();
    const float wanted = settings.timeScaledWeather ? steward->rules.timeScale : 1;
    timeScale = std::floor(std::clamp(wanted, 0.0f, Parts::largestTimeScale) * 4) / 4;  // sent in quarters
    if (gfx->sky) gfx->sky->timeScale = timeScale;  // every frame reads it back from the sky
    parts->announcements = {.cloudMapPending = true};

    if (parts->dayName != steward->rules.day) {
        parts->dayName = steward->rules.day;
        parts->clouds.ChooseTextures();
        parts->clouds.ApplyTextures(gfx->sky.get());
    }

    const WeatherSchedule::List list = WeatherSchedule::GetSessionList(game->GetSession());
    if (weatherSchedule.random[list]) weatherSchedule.PickSkies(list);

    const std::lock_guard guard(lock);
    physicsSample = MakeStartingSample(settings.weather);
    BuildTimeline();
    uint32_t first = 0;
    parts->timeline.Sample(physicsSample, first, 0);  // now, since a race may wait before its first step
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
