#include "racecontrol/racelength.h"

#include <algorithm>
#include <cmath>

#include "game/settings/plrfile.h"
#include "racecontrol/rules/rules.h"

namespace {

// A track that names no laps is raced by the clock.
RaceLength GetShareOfRealRace(int32_t finish, float share) {
    constexpr float usualMinutes = 120;
    const auto cut = [share](float whole, int32_t most) {
        return whole > 0 ? int32_t(std::lround(std::clamp(whole * share, 1.0f, float(most)))) : 0;
    };
    const GameModeSettings& settings = playerFile->Current();
    RaceLength length;
    if (finish != RaceFinish::shareOfTime)
        length.laps = cut(GetRuleFloat("RaceLaps", 0), settings.raceLaps.maximum);
    if (finish != RaceFinish::shareOfLaps || length.laps == 0)
        length.minutes = cut(GetRuleFloat("RaceTime", usualMinutes), settings.raceTime.maximum);
    return length;
}

}  // namespace

RaceLength GetChosenRaceLength() {
    const GameModeSettings& settings = playerFile->Current();
    const int32_t finish = settings.raceFinishCriteria;
    if (finish <= RaceFinish::shareOfBoth) return GetShareOfRealRace(finish, settings.raceLength);
    return {finish == RaceFinish::time ? 0 : settings.raceLaps.current,
            finish == RaceFinish::laps ? 0 : settings.raceTime.current};
}
