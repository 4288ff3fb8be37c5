/*
 * Works out how excited the spectators are and lets the level follow slowly. Update asks for a
 * mood at intervals; the mood comes from the session, its phase and how much of it is done, or
 * from the position in a loaded replay. Outside the driving phases it is mostly a fixed value, and
 * after the end it fades.
 */
#include "sound/ambient/crowdexcitement.h"

#include "camera/replay/replayman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "racecontrol/steward.h"
#include "world/vidman.h"

namespace {

// Keeps a value between `least` and 1. Times that were never set may give no number at all, which counts as
// `least`.
float Within(float value, float least) { return value > least ? std::min(value, 1.f) : least; }
float Square(float value) { return value * value; }

// The mood while the cars drive, by the share of the session that is done. It also serves for a loaded
// replay, which knows no phases.
float GetDrivingMood(bool race, float done) {
    // A race is a valley: 1 at the start, 0.5 halfway and 1 at the finish. Other sessions climb
    // from 0.5 and reach the cap of 1 shortly before their end; halfway they stand at 0.65.
    return Within((race ? 2 * Square(0.5f - done) : 0.6f * Square(done)) + 0.5f, 0.5f);
}

float GetQualifyingMood(float now) {
    const SessionTimes& times = steward->times;
    switch (game->GetSessionPhase()) {
        case SessionPhase::green:
            return GetDrivingMood(false, (now - times.phaseStart) / (times.phaseEnd - times.phaseStart));
        case SessionPhase::over:
            // Fades from 1 to 0.25 in about 94 s.
            return Within(1 - (now - times.phaseEnd) * 0.008f, 0.25f);
        default:
            return 0.34f;
    }
}

float GetRaceMood(float now) {
    const SessionTimes& times = steward->times;
    const int32_t laps = steward->lapLimit;
    switch (game->GetSessionPhase()) {
        case SessionPhase::pitsOpen:
        case SessionPhase::gridWalk:
            return 0.44f;
        case SessionPhase::formationLap:
            return 0.5f;
        case SessionPhase::countdown:
            // Climbs by 0.03 a second: 0.85 at `countdownStart` and 1 from 5 s after it.
            return Within(1 - (times.countdownStart + 5 - now) * 0.03f, 0.5f);
        case SessionPhase::green:
            // The last lap counts as the finish: of 10 laps, 9 done by the leader give 1. With
            // fewer than two laps there is nothing to divide by, and the mood is at its height
            // throughout.
            return GetDrivingMood(true, laps < 2 ? 1 : float(steward->GetLeaderLaps()) / float(laps - 1));
        case SessionPhase::over:
            return Within(1 - (now - times.phaseEnd) * 0.003f, 0.25f);
        default:
            return 0.38f;
    }
}

float GetMood() {
    constexpr float beforeQualifying[SessionNumber::qualifying] = {0.25f, 0.25f, 0.25f, 0.28f, 0.31f};
    // Held to the end, so that the values read belong to the same physics step.
    const StepLock lock;
    const int32_t session = game->GetSession();
    const auto now = float(vidMan->graphicsTime);
    if (replayMan->replayLoaded && session >= SessionNumber::qualifying && session != SessionNumber::warmup)
        return GetDrivingMood(session >= SessionNumber::race, replayMan->GetPositionFraction());
    if (session >= SessionNumber::race) return GetRaceMood(now);
    // Must precede the next test, which the warm-up would pass as well.
    if (session == SessionNumber::warmup) return 0.32f;
    if (session >= SessionNumber::qualifying) return GetQualifyingMood(now);
    // The tests above have taken the sessions from qualifying on, so the index stays below the
    // table's end.
    return beforeQualifying[session];
}

}  // namespace

void CrowdExcitement::Update(float seconds) {
    constexpr float interval = 0.4f, largestStep = 0.05f;
    timer -= seconds;
    if (timer >= 0) return;
    // The overshoot is carried over: -0.1 becomes 0.3. After a long pause the timer starts from 0
    // rather than staying negative.
    timer = std::max(timer + interval, 0.f);
    // Moves by at most 0.05 at a time, so the way from 0 to 1 takes 20 updates, about 8 s.
    level = std::clamp(GetMood(), level - largestStep, level + largestStep);
}
