// The time of day at which a session begins, and how fast its clock runs.
#include "foundation/keyvalue.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "racecontrol/racelength.h"
#include "racecontrol/rules/rules.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/sessionrules.h"
#include "racecontrol/sessiontypes.h"
#include "ui/options.h"

namespace {

constexpr float secondsPerHour = 3600;

void TellRestriction(std::string_view text) {
    if (game->HasAuthority()) AddChatOutputLine(TranslateText(text));
}

}  // namespace

void SessionRules::ReadDayAndTime() {
    constexpr int longestDay = 11;
    const SessionRules usual;
    day = CopyStringN(GetRuleText(GetSessionRuleKey("Day")).value_or(usual.day), longestDay);

    const std::string text(GetRuleText(GetSessionRuleKey("Start")).value_or(""));
    int hours = 0, minutes = 0;
    float seconds = 0;
    const bool given =
        std::sscanf(text.c_str(), "%d:%d:%f", &hours, &minutes, &seconds) >= 2 && std::isfinite(seconds);
    startTimeOfDay =
        given ? float(hours) * secondsPerHour + float(minutes) * 60 + seconds : usual.startTimeOfDay;
}

// Works out how much shorter the chosen race is than the real one, of which at most two hours count.
void SessionRules::ScaleRaceTime() {
    constexpr float longest = 120, padding = 150;  // minutes, s
    const float realLaps = float(GetRuleInt(GetSessionRuleKey("Laps"), GetRuleInt("RaceLaps", -1)));
    const float realMinutes = GetRuleFloat("RaceTimeScaled", GetRuleFloat("RaceTime", longest));
    if (realMinutes <= 0) return;
    const RaceLength chosen = GetChosenRaceLength();
    const auto compare = [&](float counted) {
        std::optional<float> byLaps, byTime;
        if (realLaps >= 0 && chosen.laps != 0)
            byLaps = (realLaps * (counted / realMinutes) + 1) / float(chosen.laps + 1);
        if (chosen.minutes > 0) byTime = (counted * 60 + padding) / (float(chosen.minutes) * 60 + padding);
        return byLaps && byTime ? (*byLaps + *byTime) / 2 : byLaps.value_or(byTime.value_or(1.0f));
    };
    raceTimeScale = compare(std::min(realMinutes, longest));
    // For a real race of a whole day, the limit of two hours keeps the clock of a short race from running too
    // fast. It must not slow down the clock of a long one.
    clockScale = std::max(raceTimeScale, std::min(compare(realMinutes), 1.0f));
}

void SessionRules::ChooseTimeScale() {
    constexpr int32_t byRaceLength = -1;
    const int32_t setting = playerFile->Current().raceTimeScale;
    timeScale = setting == byRaceLength ? clockScale : float(setting);
    if (timeScale <= 1 || !FindSeasonKey("LimitHours")) return;
    timeScale = 1;
    TellRestriction("Session timescale limited to 1x due to track restrictions");
}

void SessionRules::ChooseStartTimeOfDay(int32_t setting) {
    constexpr int32_t anyTime = -3, anyDaytime = -2, byRule = -1;
    constexpr int quarterHour = 900, quartersOfDay = 96, eightHours = 32;
    if (setting == anyTime)
        startTimeOfDay = float(RunTimeRandom() % quartersOfDay * quarterHour);
    else if (setting == anyDaytime)
        startTimeOfDay = float((RunTimeRandom() % eightHours + eightHours) * quarterHour);
    else if (setting != byRule)
        startTimeOfDay = float(setting * 60);

    int earliest = 0, latest = 24;
    std::sscanf(GetSeasonText("LimitHours").value_or("").c_str(), "%d , %d", &earliest, &latest);
    if (earliest < 0) return;
    const float allowed =
        std::max(float(earliest) * secondsPerHour, std::min(startTimeOfDay, float(latest) * secondsPerHour));
    if (allowed != startTimeOfDay && setting != byRule)
        TellRestriction("Session starting time limited due to track restrictions");
    startTimeOfDay = allowed;
}
