// Which weather a session gets: the player's choice, the schedule of the track, or chance.
#include "ai/path/aidatabase.h"
#include "content/catalogue/trackcatalogue.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "racecontrol/steward.h"
#include "ui/options.h"
#include "world/sky/skyrenderer.h"
#include "world/sky/weathergfx.h"
#include "world/weather/weather.h"
#include "world/weather/weatherparts.h"
#include "world/weather/weatherschedule.h"

namespace {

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

}  // namespace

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
    if (weatherSchedule.random[list]) weatherSchedule.PickSkies(list);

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
