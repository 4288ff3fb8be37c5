// How long each session lasts: what the player or the host has chosen, else what the rules say.
#include "camera/replay/replayman.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/field.h"
#include "racecontrol/racelength.h"
#include "racecontrol/racestart.h"
#include "racecontrol/rules/rules.h"
#include "racecontrol/steward.h"
#include "ui/options.h"

namespace {

// What the player or the host has chosen for a session; 0 leaves a length to the rules.
struct SessionChoice {
    int32_t minutes = 0, laps = 0;
    std::optional<int32_t> startingTime;
};

SessionChoice GetSessionChoice() {
    constexpr int32_t lapsByRule = 2;
    const PlayerFile& profile = *playerFile;
    const ReceivedSessionValues& host = mpFile->received;
    const bool online = game->GameMode() == multiplayerMode;
    if (IsQualifyingSession()) {
        const int32_t ownLaps = profile.qualifyingLaps > lapsByRule ? int32_t(profile.qualifyingLaps) : 0;
        const int32_t hostsLaps =
            host.qualifyingLaps == mpFile->qualifyingLaps.maximum ? noLapLimit : host.qualifyingLaps;
        return {online ? host.qualifyingMinutes : int32_t(profile.qualifyingLength),
                online ? hostsLaps : ownLaps, int32_t(profile.qualifyingStartingTime)};
    }
    if (game->GetSession() == SessionNumber::practice)
        return {online ? host.practiceMinutes : int32_t(profile.practiceLength), 0,
                int32_t(profile.practice1StartingTime)};
    if (game->GetSession() == SessionNumber::warmup)
        return {online ? host.warmupMinutes : int32_t(profile.warmupLength), 0,
                int32_t(profile.warmupStartingTime)};
    return {};
}

float GetUsualMinutes() {
    constexpr int32_t thirdPractice = SessionNumber::practice + 2;
    if (game->GetSession() == SessionNumber::warmup) return 30;
    return game->GetSession() < thirdPractice || IsQualifyingSession() ? 60 : 45;
}

}  // namespace

void Steward::BeginSession() {
    times.pitExitOpening = times.countdownStart = times.skipFormation = neverTime;
    lastTimeRemaining = -1;
    lapLimit = noLapLimit;
    if (game->IsRaceSession())
        BeginRace();
    else if (game->GetSession() == SessionNumber::testDay)
        BeginTestDay();
    else
        BeginTimedSession();
    if (replayMan->IsPlayingBack()) lapLimit = noLapLimit;  // the recorded session's limit is not known
}

void Steward::BeginTestDay() {
    constexpr float length = 108000;  // s
    times.Begin(0, length);
    game->SetSessionPhase(SessionPhase::green);
    lights.SetLightState(TrackLights::pitOutSignal, PitLight::open);
    rules.ChooseStartTimeOfDay(playerFile->practice1StartingTime);
}

void Steward::BeginTimedSession() {
    constexpr float wait = 30;  // s until the pits open
    constexpr int32_t qualifyingAllowance = 12;
    const SessionChoice choice = GetSessionChoice();
    const float minutes = choice.minutes != 0
                              ? float(choice.minutes)
                              : GetRuleFloat(GetSessionRuleKey("Duration"), GetUsualMinutes());
    lapLimit = choice.laps != 0 ? choice.laps
                                : GetRuleInt(GetSessionRuleKey("Laps"),
                                             IsQualifyingSession() ? qualifyingAllowance : noLapLimit);
    times.Begin(wait, wait + minutes * 60);
    game->SetSessionPhase(SessionPhase::before);
    if (choice.startingTime) rules.ChooseStartTimeOfDay(*choice.startingTime);
}

void Steward::BeginRace() {
    const RaceLength length = GetChosenRaceLength();
    if (length.laps != 0) lapLimit = length.laps;
    times.raceTimeLimit = length.minutes != 0 ? float(length.minutes * 60) : noTimeLimit;
    rules.ScaleRaceTime();
    rules.ChooseStartTimeOfDay(playerFile->Current().raceStartingTime);
    start->BeginRace();
}
