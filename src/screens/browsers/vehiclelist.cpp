#include "screens/browsers/vehiclelist.h"

#include "content/catalogue/contentlists.h"
#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/opponentfield.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "screens/menustate.h"

namespace {
using List = FilteredVehicleList;
}  // namespace

void Options_VehicleList::OnPageEnter() {
    translateItems = false;
    classFilter.reset();
    chosen = false;
    teamManager.Rebuild(multiplayer);
    FillList();
}

const std::string& Options_VehicleList::GetWantedTeam() const {
    return menuState.VehicleListTeam.GetOr(playerFile->team, playerFile->vehicleFile.current);
}

void Options_VehicleList::ListTeam() {
    filteredVehicles.Build(classFilter.value_or(filteredVehicles.allClassesExpression),
                           List::excludeAIOnly | List::excludePaceCar | List::skipUnlockTest, shownTeam);
}

void Options_VehicleList::FillList() {
    shownVehicle = playerFile->vehicleFile;
    if (!menuState.PendingTeam.empty())
        menuState.VehicleListTeam.Set(std::exchange(menuState.PendingTeam, {}), shownVehicle);
    shownTeam = GetWantedTeam();
    ListTeam();

    const std::string picked = std::exchange(menuState.AltPickedVehicleFile, {});
    const VehicleEntry* wanted = picked.empty() ? GetCurrentVehicleEntry() : FindVehicleEntry(picked);
    int wantedRow = -1, ownRow = -1;
    ClearItems();
    files.clear();
    for (int i = 0; const VehicleEntry* vehicle = filteredVehicles.GetEntry(i); ++i) {
        AddItem(vehicle->description);
        files.push_back(vehicle->file);
        if (vehicle == wanted) wantedRow = i;
        if (TextEqualNoCase(vehicle->file, shownVehicle)) ownRow = i;
    }
    // The player's vehicle is missing when the list shows another team, or when somebody else drives that
    // vehicle. Then leaving the page gives the player the vehicle that is selected here.
    chosen |= !picked.empty() || ownRow < 0;
    menuState.PreviewVehicleFile.clear();
    // A player who has looked at another team's vehicles finds his own selected again.
    SelectIndex(wantedRow >= 0 ? wantedRow : std::max(ownRow, 0));
    MakeSelectionCurrent();
}

// False when no row is selected, or when its vehicle is not available any more.
bool Options_VehicleList::MakeSelectionCurrent() {
    if (!GetSelectedItem()) return false;
    ListTeam();
    for (int i = 0; const VehicleEntry* vehicle = filteredVehicles.GetEntry(i); ++i) {
        if (vehicle->file != files[size_t(selectedRow)]) continue;
        SetCurrentVehicleIndex(filteredVehicles.GetCatalogueIndex(i));
        menuState.PreviewVehicleFile = vehicle->file;
        return true;
    }
    return false;
}

int Options_VehicleList::OnMousePress() {
    const int answer = Options_ScrollingSelect::OnMousePress();
    chosen |= MakeSelectionCurrent();
    return answer;
}

void Options_VehicleList::Update() {
    Options_ScrollingSelect::Update();
    // The player's vehicle changes when another widget of the page chooses one.
    const bool followsAnother = shownVehicle != playerFile->vehicleFile.current;
    // Somebody who joins at the same time may have taken the selected vehicle.
    const bool lost = GetSelectedItem() && IsTakenByAnother(files[size_t(selectedRow)]);
    if (followsAnother || lost || shownTeam != GetWantedTeam()) FillList();
    if (followsAnother) chosen = false;  // the vehicle was chosen elsewhere, even if it is not in the list
}

void Options_VehicleList::Apply() {
    const PageAction action = menuState.PageOutAction;
    if (action == PageAction::alternative && GetSelectedItem()) {
        menuState.AltPickedVehicleFile = files[size_t(selectedRow)];
    } else if (action == PageAction::normal && chosen && MakeSelectionCurrent()) {
        ValidateSelectedSkin();
        ChangePlayerVehicle(*GetCurrentVehicleEntry());
    } else {
        SelectVehicleByPath(playerFile->vehicleFile.current);  // the next page shows what will be raced
    }
    menuState.VehicleListTeam.Clear();
}

void Options_ChoiceList::Initialize() {
    SetSelectable(false);  // a marked row would pass for a choice
    shownFilter = filteredVehicles.filterText;
    ClearItems();
    for (int i = 0; const VehicleEntry* vehicle = filteredVehicles.GetEntry(i); ++i)
        if (vehicle->GetClassText().find("AI_ONLY") == std::string::npos) AddItem(vehicle->description);
    Layout();
}

void Options_ChoiceList::Update() {
    if (shownFilter != filteredVehicles.filterText) Initialize();
}
