// Weekends one after another, as a person goes through them: from the menus to the track, practice and race,
// and back; on both tracks, in sun and rain, with pictures and sound. The software renderer and the mixer
// keep their textures and buffers on the heap, so what leaks there is seen too.
#include <algorithm>
#include <cstdio>
#include <span>

#include "content/catalogue/trackcatalogue.h"
#include "endurance.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "support/ears.h"
#include "support/gamemenus.h"
#include "world/weather/weatherschedule.h"

namespace {

constexpr struct Visit {
    const char* track;
    int32_t weather, opponents;
} visits[] = {
    {"Larkfield", WeatherSetting::sun, 11},
    {"Rookmoor", WeatherSetting::clouds, 3},
    {"Larkfield", WeatherSetting::rain, 3},
    {"Rookmoor", WeatherSetting::sun, 11},
};
constexpr int visitsInARound = int(std::size(visits));

void Choose(const Visit& visit) {
    SelectTrackByName(visit.track);
    GameModeSettings& settings = playerFile->mode[grandPrixMode];
    settings.weather.SetClamped(visit.weather);
    settings.opponents.SetClamped(visit.opponents);
    settings.formationLap.SetClamped(0);
}

// Lets the AI drive the player's car, and returns the level of the loudest moment. There is only one frame a
// second, since the software renderer is slow.
double DriveFor(GameMenus& menus, int seconds) {
    menus.Drive();
    dynMan->GetPlayerSlot()->ToggleAIControl();
    double loudest = 0;
    for (int second = 0; second < seconds; ++second) {
        for (int step = 0; step < Game::stepsPerSecond; ++step) physicsThread->RunStepNow();
        menus.Frame();
        loudest = std::max(loudest, Ears::Hear(0.2).Level());
    }
    menus.LeaveDriving();
    return loudest;
}

// True when the weekend has come to its race, and the race was heard.
bool SpendWeekend(GameMenus& menus) {
    constexpr int awayFromGrid = 15;  // s of driving, after which the car has left the grid
    menus.StartSession();
    DriveFor(menus, 2);
    menus.Click(APP_Button_NextSession);
    menus.Wait(0.1f);
    const bool raced = game->IsRaceSession() && DriveFor(menus, awayFromGrid) > 0;
    menus.LeaveSession();
    menus.Wait(0.2f);
    return raced && !menus.IsInSession();
}

}  // namespace

void LoadSessionsInARow(int count) {
    constexpr double leastLeak = 0.25;  // MB for each weekend
    const Ears ears;
    GameMenus menus({.prepare = [](StartFolder&) { config->CustomVidRes = {320, 180}; }, .window = true});

    std::vector<Resources> after;
    int raced = 0;
    for (int i = 0; i < count; ++i) {
        const Visit& visit = visits[i % visitsInARound];
        Choose(visit);
        raced += SpendWeekend(menus);
        after.push_back(Resources::Measure());
        std::printf("%2d %-9s: %s\n", i + 1, visit.track, after.back().Describe().c_str());
    }
    Demand(raced == count, "each weekend has come to its race and back to the menus");

    // The first round does not count, since it fills the caches. Of each later round the least value counts,
    // since the renderer lets go of some memory only after a while.
    if (count < 3 * visitsInARound) return;
    const auto findLeast = [](auto round) { return std::ranges::min(round, {}, &Resources::heap); };
    const Resources early = findLeast(std::span(after).subspan(visitsInARound, visitsInARound)),
                    late = findLeast(std::span(after).last(visitsInARound));
    const double growth = (late.heap - early.heap) / (count - 2 * visitsInARound);
    Demand(late.files == early.files && late.threads == early.threads, "no more files or threads");
    Demand(growth < leastLeak, FormatText("the heap does not grow: %.2f MB for each weekend", growth));
}
