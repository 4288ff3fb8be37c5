#include "screens/browsers/trees.h"

#include "content/career/career.h"
#include "content/catalogue/contentlists.h"
#include "content/catalogue/filterexpression.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "screens/browsers/modcontent.h"
#include "screens/menustate.h"
#include "ui/script/scriptwriter.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

// --- trees of paths -------------------------------------------------------------------------------

void Options_PathTreeScrollBox::Clear() {
    ClearItems();
    lastPath.clear();
    lastHoveredRow = -1;
    scrollOffset = 0;
}

int Options_PathTreeScrollBox::AddHeaders(std::string_view path) {
    constexpr size_t deepest = Row::leafLevel - 1;
    std::vector<std::string> elements;
    while (!path.empty() && elements.size() < deepest) {
        const std::string_view element = path.substr(0, path.find(','));
        path.remove_prefix(std::min(element.size() + 1, path.size()));
        if (!element.empty()) elements.emplace_back(TrimBlanks(element));
    }
    for (auto element = std::ranges::mismatch(elements, lastPath).in1; element != elements.end(); ++element)
        AddRow(int(element - elements.begin()), *element);
    lastPath = std::move(elements);
    return int(lastPath.size());
}

int Options_PathTreeScrollBox::FindLeaf(bool (*equal)(std::string_view, std::string_view),
                                        std::string_view data) const {
    for (int i = 0; const Row* row = GetItem<Row>(i); ++i)
        if (row->IsLeaf() && equal(row->data, data)) return i;
    return -1;
}

const Options_PathTreeScrollBox::Row* Options_PathTreeScrollBox::GetSelectedLeaf() const {
    for (int i = 0; const Row* row = GetItem<Row>(i); ++i)
        if (row->IsLeaf() && row->state == Row::on) return row;
    return nullptr;
}

void Options_PathTreeScrollBox::Reveal(int index) {
    currentIndex = index;
    int linesAbove = 0;
    if (Row* row = GetItem<Row>(index); row && row->IsLeaf()) {
        SetItemFrame(*row, selectedLeafFrame);
        for (int depth = row->GetDepth(); (row = GetItem<Row>(--index));) {
            if (row->GetDepth() > depth) continue;  // under a header that stays closed
            ++linesAbove;
            if (row->GetDepth() == depth) continue;
            depth = row->GetDepth();
            SetItemFrame(*row, openHeaderFrame);
        }
    }
    LayoutItems();
    ScrollTo(linesAbove * GetRowPitch());
}

int Options_PathTreeScrollBox::OnMousePress() {
    const int answer = Options_TreeScrollBox::OnMousePress();
    if (const Row* row = GetItemAtPointer<Row>(); row && !disabled)
        row->IsLeaf() ? OnLeafSelected(*row) : OnHeaderPressed(hoveredIndex);
    return answer;
}

// --- teams ----------------------------------------------------------------------------------------

void Options_VehicleListTreeScrollBox::Clear() {
    Options_PathTreeScrollBox::Clear();
    lastCategory.reset();
}

void Options_VehicleListTreeScrollBox::AddVehicle(const VehicleEntry& vehicle) {
    const int depth = AddHeaders(GetCategoryPath(vehicle));
    if (std::exchange(lastCategory, vehicle.category) == vehicle.category) return;  // it names the team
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
    menuState.VehicleListTeam = leaf.data;
}

void Options_VehicleListTreeScrollBox::Update() {
    Options_PathTreeScrollBox::Update();
    if (multiplayer && mpFile->received.fixedUpgrades) ShowFixedUpgrades();
}

// The player's vehicle races with the package of its class, and is shown with it.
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

// --- tracks ---------------------------------------------------------------------------------------

void Options_TrackListTreeScrollBox::FillTree() {
    Clear();
    if (!menuState.PendingSelection.empty()) SelectTrackByName(std::exchange(menuState.PendingSelection, {}));
    for (const TrackEntry* track : ListOfferedTracks())
        AddRow(Row::leafLevel + AddHeaders(track->venue), GetTrackLabel(*track), track->name);
    const TrackEntry* current = GetCurrentTrackEntry();
    Reveal(std::max(current ? FindLeaf(TextEqualNoCase, current->name) : 0, 0));
}

void Options_TrackListTreeScrollBox::OnPageEnter() {
    SelectTrackByFile(playerFile->sceneFile.current);
    FillTree();
}

void Options_TrackListTreeScrollBox::OnLeafSelected(const Row& leaf) { SelectTrackByName(leaf.data); }

// Opening a venue selects an event of it: the one that is selected elsewhere is not meant any more.
void Options_TrackListTreeScrollBox::OnHeaderPressed(int index) {
    const Row &header = *GetItem<Row>(index), *selected = GetSelectedLeaf();
    Row* const first = GetItem<Row>(index + 1);
    if (header.state == Row::off || !first || !first->IsLeaf()) return;
    for (const Row* row; (row = GetItem<Row>(++index)) && row->GetDepth() > header.GetDepth();)
        if (row == selected) return;
    for (index = 0; Row* row = GetItem<Row>(index); ++index)
        if (row->IsLeaf()) SetItemFrame(*row, row == first ? selectedLeafFrame : leafFrame);
    OnLeafSelected(*first);
}

void Options_TrackListTreeScrollBox::Apply() {
    const PageAction action = std::exchange(menuState.PageOutAction, PageAction::normal);
    const Row* leaf = GetSelectedLeaf();
    if (!leaf || action == PageAction::cancel) return SelectTrackByFile(playerFile->sceneFile.current);
    SelectTrackByName(leaf->data);
    if (action == PageAction::normal)
        SetCurrentTrackFiles(*playerFile);
    else
        menuState.PendingSelection = leaf->data;
}
