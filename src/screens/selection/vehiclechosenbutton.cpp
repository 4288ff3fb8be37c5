#include "screens/selection/vehiclechosenbutton.h"

#include "content/career/career.h"
#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "multiplayer/messages/netreceiver.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/playertable.h"
#include "screens/gamemessage.h"
#include "ui/menuresult.h"

namespace {
bool IsClient() { return netComm->GetNetworkRole() == NetworkRole::client; }
}  // namespace

// A player who only watches is not asked for a car.
void Options_TeamDriverButton::OnPageEnter() {
    Options_ClickButton::OnPageEnter();
    if (playerFile->GetGameMode() == multiplayerMode && IsClient() && mpFile->spectatorMode)
        EnterHostsSession();
}

void Options_TeamDriverButton::UpdateButton() {
    if (playerFile->GetGameMode() != multiplayerMode) return;
    if (IsClient()) {
        if (!game->IsRunning()) netComm->players->RebuildNodeMaps();  // others choose meanwhile
        SelectVehicleByPath(playerFile->vehicleFile.current);
    }
    const bool nothingToDrive = !IsClient() && filteredVehicles.GetCount() == 0;
    if (nothingToDrive != disabled) SetDisabled(nothingToDrive);
}

int Options_TeamDriverButton::OnClick() {
    const ProfileMode mode = playerFile->GetGameMode();
    if (mode == grandPrixMode) {
        GoToPage("SELECTCIRCUITPAGE");
    } else if (mode == championshipMode) {
        career.SelectSeason(playerFile->season.current);
        GoToPage("CH_RESUME");
    } else if (mode == multiplayerMode && IsClient()) {
        EnterHostsSession();
    } else if (mode == multiplayerMode) {
        mpFile->defaultGameName.Set("");
        mpFile->spectatorMode.SetClamped(false);  // who takes a car means to drive it
        GoToPage("MPRULESSETTINGS");
    }
    return refused;  // it has chosen the next page itself
}

// The host may have moved on to another track while the player chose, or have gone.
void Options_TeamDriverButton::EnterHostsSession() {
    if (!netComm->IsSessionActive()) {
        netComm->failureText = TranslateText("The connection to the server has been lost.");
        GoToPage("KV2_MULTI_JOIN_MAIN");  // where its reason is shown
        return;
    }
    NetReceiver::SkipToPresent();
    const std::optional<NetSessionSettings> settings = netComm->ReadSessionSettings();
    if (const std::optional<std::string> missing = settings ? settings->Apply() : std::nullopt)
        return ShowGameMessage(*missing, false);
    GoToPage("MPCLIENTGRID");
    menuResult = MenuResult::startSession;
}
