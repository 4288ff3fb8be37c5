// Keys for developers, in all menus.
#include "game/game.h"
#include "input/scancodes.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/sessiontypes.h"
#include "screens/appoptions.h"
#include "ui/options.h"

void AppOptions::OnKeys(KeyCodes keys, bool) {
    constexpr uint16_t ctrlAlt = TypedKey::ctrl | TypedKey::alt;
    for (const uint16_t key : keys) {
        if (key == (ctrlAlt | ScanCode::f12)) showsVersion = !showsVersion;
        if (key == (ctrlAlt | ScanCode::q) && game->IsRunning() && !IsNetworkGame())
            options->requestedSession = SessionNumber::qualifying;
    }
}
