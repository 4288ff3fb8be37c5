#include "screens/browsers/vehicletree.h"

#include "content/career/career.h"
#include "content/catalogue/contentlists.h"
#include "content/catalogue/filterexpression.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/catalogue/vehicleentry.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "screens/menustate.h"
#include "ui/script/scriptwriter.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

void Options_VehicleListTreeScrollBox::Clear() {
    Options_PathTreeScrollBox::Clear();
    lastCategory.reset();
}

void Options_VehicleListTreeScrollBox::AddVehicle(const VehicleEntry& vehicle) {
    const int depth = AddHeaders(GetCategoryPath(vehicle));
    if (std::exchange(lastCategory, vehicle.category) == vehicle.category) return;  // one row a category
    AddRow(Row::leafLevel + depth,
           !vehicle.fullTeamName.empty() ? vehicle.fullTeamName
           : !vehicle.team.empty()       ? vehicle.team
                                         : GetCategoryLabel(vehicle),
           vehicle.team);
}

void Options_VehicleListTreeScrollBox::FillTree() {
    Clear();
    teamManager.Rebuild(multiplayer);
    const bool onlyOwned = menuState.ShowOnlyOwned && !multiplayer;
    if (onlyOwned) {
        career.SortVehicles();
        for (const auto& owned : career.vehicles)
            if (const VehicleEntry* vehicle = owned->GetEntry();
                vehicle && ParseFilterExpression(vehicle->GetClassText(), "*!AI_ONLY!PaceCar"))
                AddVehicle(*vehicle);
    } else {
        for (int i = 0; i < teamManager.GetListedCount(); ++i)
            if (const VehicleEntry* vehicle = teamManager.FindVehicleOfTeam(i)) AddVehicle(*vehicle);
    }
    IndentRows();
    SelectTeam(multiplayer || onlyOwned);
}

void Options_VehicleListTreeScrollBox::SelectTeam(bool profileFilter) {
    const std::string picked = std::exchange(menuState.AltPickedTeam, {});
    int index = FindLeaf([](std::string_view a, std::string_view b) { return a == b; },
                         picked.empty() ? playerFile->team.current : picked);
    if (index < 0) {
        index = FindLeaf([](std::string_view, std::string_view) { return true; }, {});
        if (index >= 0) teamManager.SelectByName(GetItem<Row>(index)->data, profileFilter);
    }
    Reveal(index);
}

void Options_VehicleListTreeScrollBox::OnLeafSelected(const Row& leaf) {
    menuState.VehicleListTeam.Set(leaf.data, playerFile->vehicleFile.current);
}

void Options_VehicleListTreeScrollBox::Update() {
    Options_PathTreeScrollBox::Update();
    if (multiplayer && mpFile->received.fixedUpgrades) ShowFixedUpgrades();
}

// Where the host fixes the upgrades, the player's vehicle races with the package of its class, so the
// showroom shows it with that.
void Options_VehicleListTreeScrollBox::ShowFixedUpgrades() {
    const CareerVehicle* owned = career.FindVehicle(playerFile->vehicleFile.current);
    const VehicleEntry* vehicle = owned ? owned->GetEntry() : nullptr;
    if (!vehicle || !vehicle->upgrades) return;
    const UpgradeClass* package =
        vehicle->upgrades->FindClass(vehicle->upgrades->DetermineClass(owned->upgrades));
    const auto same = [](const UpgradeListEntry& a, const UpgradeListEntry& b) {
        return a.name == b.name && a.installed == b.installed;
    };
    if (!package || std::ranges::equal(package->aiList.entries, menuState.currentUpgrades.entries, same))
        return;
    menuState.currentUpgrades = package->aiList;
    menuState.ShowroomRefreshRequest = true;
}

void Options_VehicleListTreeScrollBox::IndentRows() {
    for (int i = 0; Row* row = GetItem<Row>(i); ++i) row->leftMargin = textOffset;
}

std::array<CustomField, 1> Options_VehicleListTreeScrollBox::GetFields() {
    return {{{"TEXTOFFSET", &textOffset, "Edit Text Offset", "Enter number of pixels to offset text"}}};
}

bool Options_VehicleListTreeScrollBox::ReadCustomData(ScriptLines& lines) {
    ReadCustomFields(lines, GetFields());
    return true;
}

bool Options_VehicleListTreeScrollBox::WriteCustomData(ScriptWriter& out) const {
    out.BeginCustomData();
    out.WriteLine(FormatText("TEXTOFFSET=%d", textOffset));
    out.EndBlock();
    return true;
}

bool Options_VehicleListTreeScrollBox::EditCustomData() {
    EditCustomFields("Options Editor - Text Input Custom Data", GetFields());
    IndentRows();
    return true;
}
