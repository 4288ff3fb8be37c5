// The pit menu that opens by itself when the driver comes in or asks for a stop.
#include "hud/hudstate.h"

#include "game/game.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"

namespace {

// The profile's "Automatic Pit Menu".
enum AutomaticPitMenu : int32_t { never, onEntry, onEntryWithMfd, onRequest, onRequestWithMfd };

void SwitchOnTemporaryMfd() {
    if (playerFile->hud & HudPart::mfd) return;
    hudState.temporaryMfdOn = true;
    hudState.hudMfdBefore = playerFile->hudMFD;
    playerFile->hud.SetClamped(playerFile->hud | HudPart::mfd);
}

void ShowPitMenuPage() {
    if (playerFile->hud & HudPart::mfd) playerFile->hudMFD.SetClamped(MfdPage::pit);
    SetMFDMode(MfdPage::pit);
}

}  // namespace

void OnAutomaticPitMenuEvent(bool isRequest) {
    const int32_t setting = playerFile->automaticPitMenu;
    if (setting == never || isRequest != (setting >= onRequest) ||
        game->GetSessionPhase() == SessionPhase::over)
        return;
    game->RunOnMainThread([setting] {
        if (setting == onEntryWithMfd || setting == onRequestWithMfd) SwitchOnTemporaryMfd();
        ShowPitMenuPage();
    });
}

void RevertTemporaryHudOption() {
    game->RunOnMainThread([] {
        const int32_t setting = playerFile->automaticPitMenu;
        if (!std::exchange(hudState.temporaryMfdOn, false) || onScreen->mfdMode != MfdPage::pit ||
            (setting != onEntryWithMfd && setting != onRequestWithMfd))
            return;
        playerFile->hud.SetClamped(playerFile->hud & ~HudPart::mfd);
        playerFile->hudMFD.SetClamped(hudState.hudMfdBefore);
        hudState.ShowMfd(false);
    });
}
