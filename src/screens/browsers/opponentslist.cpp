#include "screens/browsers/opponentslist.h"

#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "game/settings/plrfile.h"

namespace {
using List = FilteredVehicleList;

const std::string& GetFilter() {
    return playerFile->mode[size_t(playerFile->GetGameMode())].allowedVehicles.current;
}

}  // namespace

void Options_OpponentsList::Initialize() {
    const bool online = playerFile->GetGameMode() == multiplayerMode;
    shownFilter = GetFilter();
    List opponents = filteredVehicles;  // a copy, since other widgets use the shared list
    opponents.Build(*shownFilter, List::excludePaceCar | (online ? List::skipUnlockTest : List::excludeNoAI));
    ClearItems();
    for (int i = 0; const VehicleEntry* vehicle = opponents.GetEntry(i); ++i) AddItem(vehicle->description);
    SetSelectable(false);
}

void Options_OpponentsList::Update() {
    if (shownFilter != GetFilter()) Initialize();
}
