#include "screens/browsers/opponentslist.h"

#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "game/settings/plrfile.h"

namespace {
using List = FilteredVehicleList;
}  // namespace

void Options_OpponentsList::Initialize() {
    const bool online = playerFile->GetGameMode() == multiplayerMode;
    shownFilter = filteredVehicles.filterText;
    filteredVehicles.Build(*shownFilter,
                           List::excludePaceCar | (online ? List::skipUnlockTest : List::excludeNoAI));
    ClearItems();
    for (int i = 0; const VehicleEntry* vehicle = filteredVehicles.GetEntry(i); ++i)
        AddItem(vehicle->description);
    SetSelectable(false);
}

void Options_OpponentsList::Update() {
    if (shownFilter != filteredVehicles.filterText) Initialize();
}
