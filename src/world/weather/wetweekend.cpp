// Once it has rained in qualifying or the race, the weekend counts as wet, and a setup may be changed again.
#include "game/game.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/steward.h"
#include "vehicledata/setup/setupselection.h"
#include "world/weather/weather.h"
#include "world/weather/weatherparts.h"

// Rain lifts a parc ferme that holds "unless it rains", but not a setup that the host imposes.
void Weather::SetWetWeekend(bool on) {
    constexpr int32_t unlessItRains = 2;
    const bool was = wetWeekend.exchange(on);
    if (on && !was && steward->rules.parcFerme == unlessItRains && !netComm->GetReceivedFixedSetup())
        game->RunOnMainThread(
            [] { setupSelection.ImposedSetupFreeSettings = SetupSelection::everythingFree; });
}
