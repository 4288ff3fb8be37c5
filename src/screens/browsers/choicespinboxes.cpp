#include "screens/browsers/choicespinboxes.h"

#include "content/career/career.h"
#include "content/catalogue/contentlists.h"
#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/opponentfield.h"
#include "foundation/folderregistry.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "screens/browsers/modcontent.h"
#include "screens/menustate.h"

namespace {

int Wrap(int index, int count) { return index < 0 ? count - 1 : index >= count ? 0 : index; }

void ListVehiclesOfTeam() {
    filteredVehicles.Build(filteredVehicles.allClassesExpression, FilteredVehicleList::excludeAIOnly,
                           playerFile->team.current);
}

}  // namespace

void Options_PickerSB::OnPageEnter() {
    Options_SpinBox::OnPageEnter();
    TakeProfileValue();
    Refresh();
}

void Options_PickerSB::Step(bool up) {
    if (GetCount() == 0) return;
    Choose(Wrap(GetIndex() + (up ? -1 : 1), GetCount()));
    Refresh();
}

void Options_PickerSB::Refresh() {
    constexpr int longestName = 62;
    SetText(GetCount() > 0 ? CopyStringN(GetEntryName(Wrap(GetIndex(), GetCount())), longestName) : "");
}

int Options_ListPickerSB::GetCount() const { return manager.GetListedCount(); }
int Options_ListPickerSB::GetIndex() const { return manager.current; }
std::string Options_ListPickerSB::GetEntryName(int index) const { return manager.GetListedName(index); }

// --- series ---------------------------------------------------------------------------------------

Options_SeriesSB::Options_SeriesSB() : Options_ListPickerSB(modManager) {}

void Options_SeriesSB::TakeProfileValue() {
    const std::string file = playerFile->gameDescription;
    const bool loaded = currentSeason.empty() &&
                        TextEqualNoCase(StripExtension(GetPathFileName(file)), FolderRegistry::Get().modName);
    file.empty() ? ChooseMod(0) : modManager.FindModFile(file, !loaded && MayChangeMod());
}

void Options_SeriesSB::Choose(int index) { ChooseMod(index); }

// --- teams ----------------------------------------------------------------------------------------

Options_TeamSB::Options_TeamSB() : Options_ListPickerSB(teamManager) {}

void Options_TeamSB::Initialize() {
    Options_PickerSB::Initialize();
    teamManager.Rebuild(false);
}

void Options_TeamSB::TakeProfileValue() {
    teamManager.Rebuild(false);
    const std::string team = playerFile->team;
    team.empty() ? teamManager.SelectTeamAt(0, false) : teamManager.SelectByName(team, false);
    ListVehiclesOfTeam();
}

// Finds the team by its name, because the manager's own position is lost whenever another widget lists the
// teams.
int Options_TeamSB::GetIndex() const {
    for (int i = 0; i < GetCount(); ++i)
        if (TextEqualNoCase(GetEntryName(i), playerFile->team.current)) return i;
    return 0;
}

void Options_TeamSB::Choose(int index) {
    teamManager.SelectTeamAt(index, false);
    ListVehiclesOfTeam();
}

// --- vehicles -------------------------------------------------------------------------------------

void Options_VehicleSB::TakeProfileValue() {
    ListVehiclesOfTeam();
    RefreshVehicleFilter();
    filteredVehicles.SelectByFile(playerFile->vehicleFile.current);
    vehicles = filteredVehicles;
    shownVehicle = playerFile->vehicleFile;
}

int Options_VehicleSB::GetCount() const { return vehicles.GetCount(); }
int Options_VehicleSB::GetIndex() const { return vehicles.position; }
std::string Options_VehicleSB::GetEntryName(int index) const { return vehicles.GetEntry(index)->description; }

void Options_VehicleSB::Choose(int index) {
    vehicles.SetPosition(index);
    ChangePlayerVehicle(*vehicles.GetEntry(index));
    ValidateSelectedSkin();
    shownVehicle = playerFile->vehicleFile;
}

// Follows the profile's vehicle when another widget has chosen one, of this team or another.
void Options_VehicleSB::Refresh() {
    if (shownVehicle != playerFile->vehicleFile.current) TakeProfileValue();
    Options_PickerSB::Refresh();
}

// --- helmets and nationalities --------------------------------------------------------------------

void Options_NamePickerSB::TakeProfileValue() {
    if (setting.current.empty())
        manager.Select(0);
    else
        manager.SelectByName(setting.current);
}

void Options_NamePickerSB::Choose(int index) { manager.Select(index); }

// Shows the new profile's choice when another widget has loaded a profile.
void Options_NamePickerSB::Refresh() {
    if (!TextEqualNoCase(manager.GetName(manager.current), setting.current)) TakeProfileValue();
    Options_PickerSB::Refresh();
}

// --- skins ----------------------------------------------------------------------------------------

void Options_SkinSelect::OnPageEnter() {
    Options_SpinBox::OnPageEnter();
    strings.clear();
    shownVehicle = playerFile->vehicleFile;
    shownLivery = playerFile->playerLivery;
    const VehicleEntry* vehicle = FindVehicleEntry(playerFile->vehicleFile.current);
    if (!vehicle) return;
    const CareerVehicle* owned = career.FindVehicle(vehicle->file);
    index = 0;
    for (const VehicleSkin& skin : vehicle->skins) {
        const bool worn = owned && !owned->Skin.empty()
                              ? skin.texture == owned->Skin
                              : ContainsNoCase(skin.texture, vehicle->defaultLivery);
        if (worn) index = int(strings.size());
        AddString(skin.name);
    }
    SetText(GetString(index));
}

void Options_SkinSelect::Step(bool up) {
    const VehicleEntry* vehicle = FindVehicleEntry(playerFile->vehicleFile.current);
    if (!vehicle || strings.size() < 2 || strings.size() != vehicle->skins.size()) return;
    index = Wrap(index + (up ? 1 : -1), int(strings.size()));
    SetText(GetString(index));
    shownLivery = vehicle->skins[size_t(index)].texture;
    ChooseSkin(*vehicle, vehicle->skins[size_t(index)]);
}

void Options_SkinSelect::UpdateInput() {
    const bool reloaded = std::exchange(menuState.skinReloadRequest, false);
    if (reloaded) menuState.ShowroomRefreshRequest = true;
    if (reloaded || shownVehicle != playerFile->vehicleFile.current ||
        shownLivery != playerFile->playerLivery.current)
        OnPageEnter();
}
