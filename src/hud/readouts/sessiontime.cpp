// The session's time: how much is left, or how long a race without a limit of time has lasted.
#include <cmath>

#include "game/game.h"
#include "hud/readouts/pages.h"
#include "hud/readouts/timing.h"
#include "racecontrol/steward.h"
#include "world/vidman.h"

InfoRow GetSessionTimeRow() {
    const SessionTimes& times = steward->times;
    const bool countsDown = !game->IsRaceSession() || times.raceTimeLimit < noTimeLimit;
    InfoRow row{Translated(countsDown ? "TIME LEFT:" : "RACE TIME:"), {}};
    if (game->GetSessionPhase() < SessionPhase::green) return row;
    const double now = vidMan->graphicsTime;
    const double seconds = countsDown ? times.phaseEnd - now + 0.5 : now - times.phaseStart - 0.5;
    const SplitTime time = SplitHours(std::max(std::round(seconds), 0.0));
    row.value = HudString::Format("%d:%02d:%02d", time.hours, time.minutes, int(time.seconds));
    return row;
}
