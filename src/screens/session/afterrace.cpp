#include "screens/session/afterrace.h"

#include "game/settings/plrfile.h"
#include "racecontrol/field.h"
#include "ui/optionsscreens.h"
#include "ui/sessionflow.h"

int Options_ButtonPostRaceNav::OnClick() {
    const int32_t mode = game->GameMode();
    AbandonSession();
    GoToPage(mode == championshipMode  ? "CH_POSTRACEDRIVERSTANDINGS"
             : mode == multiplayerMode ? "KV2_MULTI_JOIN_MAIN"
                                       : "KV2_MAIN");
    return handled;
}

// Is disabled while the player still has to race for his season: one careless click would cost him that race.
void Options_ButtonPostRaceNav::UpdateButton() {
    const VehicleSlot* player = field::Player();
    SetDisabled(game->IsRunning() && game->GameMode() == championshipMode && game->IsRaceSession() &&
                player && player->scoring->IsRunning());
}
