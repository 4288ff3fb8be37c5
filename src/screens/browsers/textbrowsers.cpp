#include "screens/browsers/textbrowsers.h"

#include "content/catalogue/contentlists.h"
#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/opponentfield.h"
#include "game/settings/plrfile.h"
#include "screens/browsers/modcontent.h"
#include "screens/menustate.h"

namespace {
using List = FilteredVehicleList;
}

// --- vehicles -------------------------------------------------------------------------------------

void Options_VehicleList::OnPageEnter() {
    translateItems = false;
    classFilter.reset();
    teamManager.Rebuild(multiplayer);
    FillList();
}

void Options_VehicleList::ListTeam() {
    filteredVehicles.Build(classFilter.value_or(filteredVehicles.allClassesExpression),
                           List::excludeAIOnly | List::excludePaceCar | List::skipUnlockTest, shownTeam);
}

void Options_VehicleList::FillList() {
    std::string& team = menuState.VehicleListTeam;
    if (!menuState.PendingSelection.empty()) team = std::exchange(menuState.PendingSelection, {});
    if (team.empty()) team = playerFile->team.current;
    shownTeam = team;
    ListTeam();

    const std::string picked = std::exchange(menuState.AltPickedVehicleFile, {});
    const VehicleEntry* wanted = picked.empty() ? GetCurrentVehicleEntry() : FindVehicleEntry(picked);
    int wantedRow = 0;
    ClearItems();
    files.clear();
    for (int i = 0; const VehicleEntry* vehicle = filteredVehicles.GetEntry(i); ++i) {
        AddItem(vehicle->description);
        files.push_back(vehicle->file);
        if (vehicle == wanted) wantedRow = i;
    }
    menuState.PreviewVehicleFile.clear();
    SelectIndex(wantedRow);
    MakeSelectionCurrent();
}

// False when no row is selected, or its vehicle is no longer to be had.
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
    MakeSelectionCurrent();
    return answer;
}

void Options_VehicleList::Update() {
    Options_ScrollingSelect::Update();
    if (shownTeam != menuState.VehicleListTeam) FillList();
}

void Options_VehicleList::Apply() {
    const PageAction action = std::exchange(menuState.PageOutAction, PageAction::normal);
    if (action == PageAction::alternative && GetSelectedItem()) {
        menuState.AltPickedVehicleFile = files[size_t(selectedRow)];
    } else if (action == PageAction::normal && MakeSelectionCurrent()) {
        ValidateSelectedSkin();
        ChangePlayerVehicle(*GetCurrentVehicleEntry());
    } else {
        SelectVehicleByPath(playerFile->vehicleFile.current);  // the next page shows what will be raced
    }
    menuState.VehicleListTeam.clear();
}

// --- tracks ---------------------------------------------------------------------------------------

namespace {
bool IsCurrentTrack(const Options_SelectBoxItem* row) {
    const TrackEntry* track = GetCurrentTrackEntry();
    return track && row->data2 == track->name;
}
}  // namespace

void Options_TrackList::OnPageEnter() {
    ClearItems();
    for (const TrackEntry* track : ListOfferedTracks())
        AddItem(GetTrackLabel(*track), {.data2 = track->name});
    Layout();
    SelectProfileTrack();
}

void Options_TrackList::SelectProfileTrack() {
    SelectTrackByName(playerFile->sceneDescription.current);
    int row = 0;
    while (row < GetItemCount() && !IsCurrentTrack(GetItem(row))) ++row;
    SelectIndex(row, true);
}

// Something else has moved the current track: it goes back to the profile's.
void Options_TrackList::SyncSelection() {
    if (!GetSelectedItem() || IsCurrentTrack(GetSelectedItem())) return;
    const int row = selectedRow;
    SelectProfileTrack();
    SelectIndex(row);
}

int Options_TrackList::OnMousePress() {
    const int answer = Options_ScrollingSelect::OnMousePress();
    if (GetSelectedItem()) {
        SelectTrackByName(GetSelectedData());
        SetCurrentTrackFiles(*playerFile);
    }
    return answer;
}

void Options_TrackList::Update() {
    constexpr float syncInterval = 3.5f;  // s
    Options_ScrollingSelect::Update();
    if ((untilSync -= GetFrameTime()) > 0) return;
    SyncSelection();
    untilSync = syncInterval;
}

// --- opponents ------------------------------------------------------------------------------------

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
