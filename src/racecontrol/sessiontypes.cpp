#include "racecontrol/sessiontypes.h"

#include "game/game.h"

bool IsQualifyingSession() {
    return IsQualifyingOrRaceSession() && game->GetSession() < SessionNumber::warmup;
}
bool IsQualifyingOrRaceSession() { return game->GetSession() >= SessionNumber::qualifying; }
bool IsSessionUnderway() { return game->GetSessionPhase() >= SessionPhase::green; }
