#include "screens/browsers/classfilters.h"

#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/vehicleentry.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "screens/browsers/opponentslist.h"
#include "screens/browsers/vehiclelist.h"
#include "screens/frontend.h"
#include "screens/menustate.h"

namespace {

using List = FilteredVehicleList;
using Row = Options_FilterScrollBox::Row;

// Fills the box with the vehicle classes, in the states that the filter of the shared list gives them. The
// words that only concern the AI and the safety car are left out.
void ListClasses(Options_FilterScrollBox& box, std::optional<int> textOffset = {}) {
    RefreshVehicleFilter();
    box.ClearItems();
    for (size_t i = 0; i < filteredVehicles.classNames.size(); ++i) {
        const std::string& name = filteredVehicles.classNames[i];
        const int state = filteredVehicles.classFlags[i];
        if (name.empty() || IsAIClassWord(name)) continue;
        Row& row = box.AddRow(name, state != 0 ? state : int(Row::unused));
        row.leftMargin = textOffset.value_or(row.leftMargin);
    }
    box.lastHoveredRow = -1;
    box.LayoutItems();
}

}  // namespace

// --- the player's classes -------------------------------------------------------------------------

void Options_VehicleFilterSB::Initialize() {
    Options_FilterScrollBox::Initialize();
    SelectVehiclesByFilter(filteredVehicles);
    filteredVehicles.Build(filteredVehicles.allClassesExpression, List::excludeAIOnly);
    ListClasses(*this);
}

int Options_VehicleFilterSB::OnMousePress() {
    allowAllOff = true;
    const int answer = Options_FilterScrollBox::OnMousePress();
    const std::string filter = BuildFilterExpression();
    if (auto* vehicles = GetUniqueWidget<Options_VehicleList>(APP_Unique_Selbox_VehicleFileList)) {
        vehicles->classFilter = filter;
        vehicles->FillList();
    }
    filteredVehicles.Build(filter, List::excludeAIOnly);
    return answer;
}

// --- the opponents' classes -----------------------------------------------------------------------

void Options_OpponentsFilterSB::Initialize() {
    constexpr int textOffset = 40;
    Options_FilterScrollBox::Initialize();
    SelectVehiclesByFilter(filteredVehicles);
    filteredVehicles.Build(playerFile->GetVehicleFilter(), List::excludeNoAI);
    ListClasses(*this, textOffset);
}

void Options_OpponentsFilterSB::OnPageEnter() {
    scrollOffset = 0;
    shownMode = playerFile->GetGameMode();
    shownFilter = playerFile->mode[shownMode].allowedVehicles;
    playerFile->Current().allowedVehicles.Set(shownFilter);
    Initialize();
}

int Options_OpponentsFilterSB::OnMousePress() {
    const int answer = Options_FilterScrollBox::OnMousePress();
    filteredVehicles.Build(BuildFilterExpression(), List::excludeNoAI);
    shownFilter = filteredVehicles.filterText;
    playerFile->Current().allowedVehicles.Set(shownFilter);
    playerFile->mode[shownMode].allowedVehicles.Set(shownFilter);
    return answer;
}

// Shows the classes anew when the choice of another vehicle or series has changed the filter.
void Options_OpponentsFilterSB::AfterUpdate() {
    if (playerFile->mode[shownMode].allowedVehicles.current != shownFilter) OnPageEnter();
    Options_FilterScrollBox::AfterUpdate();
}

// --- toggles --------------------------------------------------------------------------------------

int32_t* Options_ToggleShowOnlyOwned::GetValuePointer() { return &menuState.ShowOnlyOwned; }

int Options_ToggleShowOnlyOwned::OnClick() {
    screens->ShowPage(screens->GetCurrentPage(), false);  // entering it again fills the tree anew
    return handled;
}

void Options_ToggleFiltersRelevent::SyncState() {
    const bool relevant = !mpFile->filterPasswordServers;
    if (relevant != IsClicked()) SetClicked(relevant);
}
