/*
 * Begins the race or the weekend anew by requesting a session number, from the network's session
 * changes online and through the options offline. `MayRestart` guards the request as well as the
 * button.
 */
#include "screens/session/restartbuttons.h"

#include "game/game.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/sessionchanges.h"
#include "racecontrol/sessiontypes.h"
#include "ui/options.h"

bool Options_MultiplayerRestart::MayRestart() const {
    return game->IsRunning() && game->GetSession() != SessionNumber::testDay && game->HasAuthority() &&
           (scope == weekend || game->IsRaceSession());
}

int Options_MultiplayerRestart::EndSession() {
    if (!MayRestart()) return handled;
    const int32_t session = scope == race ? game->GetSession() : SessionNumber::practice;
    if (IsNetworkGame())
        netComm->changes->ChangeSession(session);
    else
        options->requestedSession = session;
    return handled;
}
