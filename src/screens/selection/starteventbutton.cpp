/*
 * Prepares the list of usable vehicles when the page opens, and begins the event when the button
 * is clicked. Both steps follow the game mode and fill the shared filteredVehicles list, each with
 * the filter that suits the moment. A click first makes sure that there is content, applies the
 * page's settings and resets the grid places and the replay state. Then it starts a career race,
 * goes on to the pages for hosting, or starts a weekend.
 */
#include "screens/selection/starteventbutton.h"

#include "camera/replay/replayman.h"
#include "content/career/career.h"
#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/keyvalue.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "multiplayer/browser/serverbrowser.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/sessiontypes.h"
#include "ui/options.h"
#include "ui/optionsscreens.h"

namespace {

using List = FilteredVehicleList;

// Sets the mode even if it is set already: the widgets have changed its settings, of which the game reads a
// copy.
void TurnToWeekend() {
    // The season goes first, so that the mod's own settings are back before the mode is set.
    LeaveSeason();
    playerFile->SetGameMode(grandPrixMode);
}

// Lists the cars that may be opponents, and gives their number.
int ListOpponents() { return filteredVehicles.Build(playerFile->GetVehicleFilter(), List::excludeNoAI); }

void AdvertiseFixedUpgrades() {
    netComm->browser->matchmaker.GetAdvertisedListing()->details.fixedUpgrades = playerFile->fixedUpgrades;
}

}  // namespace

// The season's name is kept in two places, currentSeason and the player's file, and both are
// emptied before the career reads the mod's settings. Without a season there is nothing to undo.
void LeaveSeason() {
    if (currentSeason.empty() || game->IsRunning()) return;
    currentSeason.clear();
    playerFile->season.Set("");
    career.ReadModSettings();
}

void Options_CircuitSelectButton::OnPageEnter() {
    Options_ClickButton::OnPageEnter();
    if (game->IsRunning()) return;
    if (game->GameMode() == multiplayerMode) {
        filteredVehicles.Build("*", List::excludeAIOnly | List::excludePaceCar);
        AdvertiseFixedUpgrades();
    } else if (game->GameMode() != championshipMode) {
        TurnToWeekend();
        ListOpponents();
    }
}

int Options_CircuitSelectButton::OnClick() {
    if (game->IsRunning()) return refused;
    // Either lack is enough to stop here, before any setting is applied or any state is reset.
    if (GetTrackCount() == 0 || !GetCurrentVehicleEntry()) {
        GoToPage("NO_CARS_OR_TRACKS");
        return refused;
    }
    if (layer) layer->ApplyAll();
    // The flag in mpFile counts only in multiplayer, so one left set there does not turn a single
    // player's weekend into a test day.
    const bool testDay = game->GameMode() == multiplayerMode && mpFile->testDay;
    game->SetRaceGridPlaces(testDay ? SessionNumber::testDay : SessionNumber::practice);
    replayMan->state = 0;
    playerFile->displayTrackStats.SetClamped(false);

    if (game->GameMode() == championshipMode)
        StartCareerRace();
    else if (game->GameMode() == multiplayerMode)
        GoOnToHosting();
    else
        StartWeekend();
    return refused;  // the next page has been chosen here already
}

void Options_CircuitSelectButton::StartWeekend() {
    TurnToWeekend();
    // An empty list is fine if no opponents are wanted: 0 listed and 0 wanted starts the session,
    // 0 listed and 5 wanted leads to the other page. ListOpponents stands first so that the list
    // is rebuilt in either case.
    if (ListOpponents() > 0 || playerFile->Current().opponents == 0)
        menuResult = MenuResult::startSession;
    else
        GoToPage("NO_OPPONENTS");
}

void Options_CircuitSelectButton::GoOnToHosting() {
    if (!netComm->IsHosting()) netComm->LeaveSession();  // the player may still be a guest of another game
    playerFile->SetGameMode(multiplayerMode);
    AdvertiseFixedUpgrades();
    if (filteredVehicles.Build("*", List::excludePaceCar | List::skipUnlockTest) == 0) {
        GoToPage("NO_PLAYER_CARS_PAGE");
        return;
    }
    mpFile->defaultGameName.Set("");
    GoToPage(IsNetworkGame() ? "MPRULESSETTINGS" : "CLIENT TEAM SELECT");
}
