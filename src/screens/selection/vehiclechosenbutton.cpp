#include "screens/selection/vehiclechosenbutton.h"

#include "content/career/career.h"
#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "screens/browsers/vehiclelist.h"
#include "screens/multiplayer/joining.h"
#include "ui/optionsscreens.h"

namespace {
bool IsClient() { return netComm->GetNetworkRole() == NetworkRole::client; }
}  // namespace

void Options_TeamDriverButton::UpdateButton() {
    if (playerFile->GetGameMode() != multiplayerMode) return;
    // Where the page has a list of vehicles, the current vehicle may be one that the player only looks at. So
    // it stays.
    if (IsClient() && screens->FindGizmos<Options_VehicleList>(true).empty())
        SelectVehicleByPath(playerFile->vehicleFile.current);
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
        mpFile->spectatorMode.SetClamped(false);  // a player who takes a car wants to drive it
        GoToPage("MPRULESSETTINGS");
    }
    return refused;  // the next page has been chosen here already
}
