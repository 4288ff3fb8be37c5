/*
 * Words the monitor's lines about the current session and the player's own times. Each call reads
 * game, steward and field afresh, and nothing is kept between calls. A race is described by laps,
 * share done or time to the start, other sessions by the time left.
 */
#include "screens/session/sessiontexts.h"

#include "foundation/text.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"

namespace {

constexpr const char* unknownTime = "-:--:--";
constexpr float longestShown = 1920000;  // s
constexpr int hour = 3600, minute = 60;  // s

std::string WithUnit(const std::string& number, std::string_view unit) {
    return number + ' ' + TranslateText(unit);
}

std::string GetSessionName(int32_t session) {
    const auto numbered = [&](const char* name, int32_t first, int32_t count) {
        // A lone first session goes without a number: with one qualifying it is "QUALIFYING", with
        // two "QUALIFYING 1".
        return session == first && count <= 1 ? name : FormatText("%s %d", name, session - first + 1);
    };
    const GameModeSettings& settings = playerFile->Current();
    // The numbers are tested from the highest kind down; each `>=` relies on the later sessions
    // having returned already. The name is translated by the caller, number included.
    if (session >= SessionNumber::race)
        return numbered("RACE", SessionNumber::race, settings.numRaceSessions);
    if (session == SessionNumber::warmup) return "WARMUP";
    if (session >= SessionNumber::qualifying)
        return numbered("QUALIFYING", SessionNumber::qualifying, settings.numQualSessions);
    if (session == SessionNumber::testDay) return "TEST DAY";
    return numbered("PRACTICE", SessionNumber::practice, SessionNumber::ofAKind);
}

std::string DescribeTimeLeft() {
    if (game->IsPaused()) return TranslateText("Paused");
    // The added second makes up for rounding down: with 0.5 s to go the text still says 0:00:01,
    // not zero.
    const float left = steward->times.phaseEnd - field::Now() + 1;
    if (left <= 0) return "0:00:00";
    if (left >= longestShown || field::Now() <= steward->times.phaseStart) return unknownTime;
    // 3661.5 s to go are 3662.5 here and give 1:01:02.
    return FormatText("%d:%.2d:%.2d", int(left) / hour, int(left) / minute % minute, int(left) % minute);
}

std::string DescribeTimeLimit(float limit) {
    constexpr float asGoodAsNone = 1e6;  // s
    if (limit >= asGoodAsNone) return TranslateText("N/A");
    // 5400 s give "1.5 hours" and 2700 s "45 mins".
    return limit >= hour ? WithUnit(FormatText("%.1f", limit / hour), "hours")
                         : WithUnit(std::to_string(std::lround(limit / minute)), "mins");
}

std::string DescribeRaceProgress() {
    constexpr int32_t mostLapsShown = 32000;
    constexpr double countdown = 3;  // s from the end of the start delay to the start
    const int32_t lapLimit = steward->lapLimit;
    const float timeLimit = steward->times.raceTimeLimit;
    const bool byLaps = lapLimit < mostLapsShown;
    int32_t laps = 0;
    for (const VehicleSlot& slot : field::Slots()) laps = std::max(laps, slot.scoring->laps);
    const std::string lapText =
        byLaps ? WithUnit(laps > 0 ? FormatText("%d/%d", laps, lapLimit) : std::to_string(lapLimit), "laps")
               : "";

    if (IsSessionUnderway() && timeLimit > 0 && timeLimit < longestShown) {
        const float elapsed =
            std::clamp(std::round(field::Now() - steward->times.phaseStart), 0.f, timeLimit);
        // Whichever limit is nearer counts: 10 of 20 laps and 45 of 60 minutes are 75% complete.
        // The inner `max` keeps a lap limit of zero from being a divisor.
        const float done = std::max(float(laps) / float(std::max(lapLimit, 1)), elapsed / timeLimit);
        if (byLaps)
            return WithUnit(FormatText("%d%%", int(std::lround(std::min(done, 1.f) * 100))), "complete");
        if (timeLimit < hour)
            return WithUnit(FormatText("%d/%d", int(elapsed) / minute, int(timeLimit) / minute), "mins");
        return WithUnit(FormatText("%.1f/%.1f", elapsed / hour, timeLimit / hour), "hours");
    }
    const int32_t phase = game->GetSessionPhase();
    const bool isAwaited =
        IsNetworkGame() && (phase == SessionPhase::before || phase == SessionPhase::countdown);
    // The added second again covers rounding down: a delay of 60 s at 10.5 s gives 53.5 and shows
    // (00:53).
    const double untilStart = game->raceStartDelay + countdown - game->GetSimTime() + 1;
    if (!isAwaited || untilStart <= 0) return lapText;
    return (byLaps ? lapText : DescribeTimeLimit(timeLimit)) +
           FormatText(" (%.2d:%.2d)", int(untilStart) / minute, int(untilStart) % minute);
}

std::string DescribePlayersTime(float SessionScore::*which) {
    const VehicleSlot* player = dynMan->GetPlayerSlot();
    // Zero stands for no vehicle as well as for no time set.
    const float time = player ? *player->scoring.*which : 0;
    if (time <= 0) return TranslateText("N/A");
    // 83.456 s become 8346 hundredths and print as 1:23.46; 119.997 s become 12000 and print as
    // 2:00.00.
    const auto hundredths = int(std::lround(time * 100));  // rounded first, or it might say 60 seconds
    return FormatText("%d:%05.2f", hundredths / 6000, hundredths % 6000 / 100.0);
}

}  // namespace

std::string DescribeSession() {
    const int32_t session = game->GetSession();
    // The mark applies from practice up to, but not including, the warmup.
    const bool isPrivate = steward->rules.privateSession && session >= SessionNumber::practice &&
                           session < SessionNumber::warmup;
    return TranslateText(GetSessionName(session)) + (isPrivate ? ' ' + TranslateText("(PRIVATE)") : "");
}

std::string DescribeSessionTime() {
    return (game->IsRaceSession() ? DescribeRaceProgress() : DescribeTimeLeft()) +
           (physicsThread->freeRun ? "*" : "");
}

std::string DescribePlayersFastestLap() { return DescribePlayersTime(&SessionScore::bestLap); }
std::string DescribePlayersTotalTime() { return DescribePlayersTime(&SessionScore::finishTime); }
