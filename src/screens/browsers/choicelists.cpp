#include "screens/browsers/choicelists.h"

#include "content/catalogue/contentlists.h"
#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "screens/browsers/modcontent.h"

namespace {

std::span<const VehicleSkin> GetSkins() {
    const VehicleEntry* vehicle = GetCurrentVehicleEntry();
    return vehicle ? vehicle->skins : std::span<const VehicleSkin>();
}

}  // namespace

int Options_AttributeList::Count() const {
    const int counts[] = {int(GetSkins().size()), modManager.GetCount(), teamManager.GetListedCount(),
                          helmetManager.GetCount(), nationalityManager.GetCount()};
    return counts[kind];
}

std::string Options_AttributeList::ItemText(int index) const {
    if (index < 0 || index >= Count()) return {};
    switch (kind) {
        case skins:
            return GetSkins()[size_t(index)].name;
        case series:
            return modManager.GetName(index);
        case teams:
            return teamManager.GetListedName(index);
        case helmets:
            return helmetManager.GetName(index);
        default:
            return TranslateText(nationalityManager.GetName(index));
    }
}

void Options_AttributeList::ApplyChoice(int index) {
    if (index < 0 || index >= Count()) return;
    switch (kind) {
        case skins:
            return ChooseSkin(*GetCurrentVehicleEntry(), GetSkins()[size_t(index)]);
        case series:
            return (void)ChooseMod(index);
        case teams:
            teamManager.SelectTeamAt(index, false);
            return (void)filteredVehicles.Build(playerFile->vehicleFilter.current,
                                                FilteredVehicleList::excludeAIOnly, playerFile->team.current);
        case helmets:
            return (void)helmetManager.Select(index);
        case nationalities:
            return (void)nationalityManager.Select(index);
    }
}

// The row of the profile's choice, which other widgets change as well; -1 when it is not in the list.
int Options_AttributeList::FindChoice() const {
    if (kind == series) return modManager.current;
    const auto isChosen = [&](int i) {
        if (kind == skins)
            return TextEqualNoCase(GetSkins()[size_t(i)].texture, playerFile->playerLivery.current);
        if (kind == nationalities)
            return TextEqualNoCase(nationalityManager.GetName(i), playerFile->nationality.current);
        return TextEqualNoCase(ItemText(i), (kind == teams ? playerFile->team : playerFile->helmet).current);
    };
    for (int i = 0; i < Count(); ++i)
        if (isChosen(i)) return i;
    return -1;
}

void Options_AttributeList::ShowChoice() {
    shownChoice = FindChoice();
    if (shownChoice >= 0) SelectIndex(shownChoice, true);
}

void Options_AttributeList::Refill() {
    const std::string selected(GetSelectedText());
    const int selectedIndex = selectedRow;
    ClearItems();
    for (int i = 0; i < Count(); ++i) AddItem(ItemText(i));
    Layout();
    // Tries the old row first, since names may repeat.
    if (GetItemText(selectedIndex) == selected && SelectIndex(selectedIndex)) return;
    if (!SelectByText(selected)) SelectIndex(0);
}

void Options_AttributeList::OnPageEnter() {
    if (kind == teams) teamManager.Rebuild(false);
    Refill();
    ShowChoice();
}

int Options_AttributeList::OnMousePress() {
    const int answer = Options_ScrollingSelect::OnMousePress();
    // When the choice is refused, the next update selects the old one again.
    if (selectedRow != FindChoice()) ApplyChoice(shownChoice = selectedRow);
    return answer;
}

void Options_AttributeList::Update() {
    constexpr float refillInterval = 3.5f;  // s
    Options_ScrollingSelect::Update();
    if ((untilRefill -= GetFrameTime()) <= 0) {
        Refill();
        untilRefill = refillInterval;
    }
    if (FindChoice() != shownChoice) ShowChoice();
}
