#include "screens/upgrades/upgradechoices.h"

#include "content/career/career.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "screens/menustate.h"
#include "screens/upgrades/upgradeselection.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

namespace {

enum PanelFrame { topFrame = 7, middleFrame, bottomFrame };

// The levels of an upgrade type called "Showroom" name showrooms.
void ChooseShowroom(const std::string& name) {
    constexpr float soon = 0.01f;  // s
    if (name == playerFile->showroom.current) return;
    playerFile->showroom.Set(name);
    menuState.ShowroomReloadDelay = soon;
    menuState.ShowroomLiveryOnly = false;
}

}  // namespace

// --- the items ------------------------------------------------------------------------------------

void Options_UpgradeSSelect::OnPageEnter() {
    UpgradeTarget::Begin();
    Initialize();
}

void Options_UpgradeSSelect::Initialize() {
    Options_ScrollBox::Initialize();
    ClearItems();
    packageItem = skinItem = nullptr;
    typeItems.clear();
    drawHighlights = false;

    const UpgradeTarget target;
    if (target.upgrades.HasClassPackages) {
        packageItem = &AddChoiceItem(classPackages);
        for (const UpgradeClass& package : target.upgrades.classes)
            packageItem->entries.push_back(package.name);
    }
    if (target.entry && target.entry->skins.size() > 1) {
        skinItem = &AddChoiceItem("Skins");
        for (const VehicleSkin& skin : target.entry->skins) {
            if (TextEqualNoCase(skin.texture, playerFile->playerLivery.current))
                skinItem->selectedEntry = int(skinItem->entries.size());
            skinItem->entries.push_back(skin.name);
        }
    }
    for (const UpgradeType& type : target.upgrades.types) {
        Item& item = *typeItems.emplace_back(&AddChoiceItem(type.name));
        for (const UpgradeLevel& level : type.levels) item.entries.push_back(level.name);
    }
    ShowInstalled(target);
    LayoutItems();
}

Options_FurledMenuItem& Options_UpgradeSSelect::AddChoiceItem(std::string_view label) {
    Item& item = AddItem<Item>();
    item.caption = TranslateText(label);
    item.SetSurface(GetStateSurface(*this, currentHighlightFrame));
    item.topSurface = GetStateSurface(*this, topFrame);
    item.middleSurface = GetStateSurface(*this, middleFrame);
    item.bottomSurface = GetStateSurface(*this, bottomFrame);
    item.rowWidth = look.choiceWidth, item.rowHeight = look.choiceHeight;
    item.opensUpward = look.expandsUp != 0;
    item.entryColours = look.text, item.captionColours = look.tab;
    item.selectedEntry = -1;
    return item;
}

void Options_UpgradeSSelect::ShowInstalled(const UpgradeTarget& target) {
    if (!target.owned) return;
    const VehicleUpgrades& upgrades = target.upgrades;
    for (size_t i = 0; i < typeItems.size() && i < upgrades.types.size(); ++i)
        typeItems[i]->selectedEntry = target.owned->upgrades.GetLevel(upgrades.types[i].name);
    if (!packageItem) return;
    packageItem->selectedEntry = -1;
    for (size_t i = 0; i < upgrades.classes.size(); ++i)
        if (target.owned->HasPackageInstalled(upgrades.classes[i])) packageItem->selectedEntry = int(i);
}

// --- the pointer ----------------------------------------------------------------------------------

bool Options_UpgradeSSelect::Contains(int x, int y) const {
    for (int i = 0; Item* item = IsVisible() ? GetItem<Item>(i) : nullptr; ++i)
        if (item->HitTestEntries(x, y) || item->Contains(x, y)) return true;
    return Options_ScrollBox::Contains(x, y);
}

void Options_UpgradeSSelect::AfterUpdate() {
    for (int i = 0; Item* item = GetItem<Item>(i); ++i) {
        item->hovered = item == GetItemAtPointer();
        item->HitTestEntries(GetPointer().x, GetPointer().y);
    }
}

int Options_UpgradeSSelect::OnPress() {
    for (int i = 0; Item* item = GetItem<Item>(i); ++i) {
        if (!item->HitTestEntries(GetPointer().x, GetPointer().y)) continue;
        item->selectedEntry = item->hoveredEntry;
        Choose(*item, item->hoveredEntry);
        return handled;
    }
    if (const Item* pressedItem = GetItemAtPointer<Item>())
        for (int i = 0; Item* item = GetItem<Item>(i); ++i) item->open = item == pressedItem && !item->open;
    return handled;
}

void Options_UpgradeSSelect::Choose(const Item& item, int choice) {
    const UpgradeTarget target;
    const VehicleUpgrades& upgrades = target.upgrades;
    const auto index = size_t(choice),
               typeIndex = size_t(std::ranges::find(typeItems, &item) - typeItems.begin());
    menuState.ShowroomRefreshRequest = true;
    if (&item == skinItem && target.entry && index < target.entry->skins.size()) {
        SetSelectedSkin(target.entry->skins[index].texture);
        if (target.owned) target.owned->Skin = target.entry->skins[index].texture;
    } else if (&item == packageItem && index < upgrades.classes.size()) {
        if (target.owned) career.GiveUpgradePackage(*target.owned, upgrades.classes[index]);
        target.ShowPackage(upgrades.classes[index]);
    } else if (item.caption == TranslateText("Showroom") && index < item.entries.size()) {
        return ChooseShowroom(item.entries[index]);
    } else if (typeIndex < std::min(typeItems.size(), upgrades.types.size())) {
        const UpgradeType& type = upgrades.types[typeIndex];
        // A level that builds on others brings them along.
        for (int level = type.Incremental ? 0 : choice; target.owned && level <= choice; ++level)
            career.GiveUpgrade(*target.owned, &type, level);
        target.ShowLevel(type.name, choice);
    }
    ShowInstalled(target);
}

// --- custom data ----------------------------------------------------------------------------------

std::vector<CustomField> Options_UpgradeSSelect::Look::ListFields() {
    constexpr std::string_view number = "Enter new Value:", colour = "Enter new Values (A,R,G,B):";
    return {{"Menu Expands Up", &expandsUp, "Menu Pos (0 or 1) ", number},
            {"Sub Size X", &choiceWidth, "Tab Size X  ", number},
            {"Sub Size Y", &choiceHeight, "Tab Size Y ", number},
            {"Tab Color", &tab.normal, "Color - SUB Not Selected (ARGB) ", colour},
            {"Tab COlor Select", &tab.selected, "Color - SUB Selected (ARGB) ", colour},
            {"Tab Color Rollover", &tab.hovered, "Color - SUB Rollover  (ARGB) ", colour},
            {"Text Color", &text.normal, "Color - Not Selected (ARGB) ", colour},
            {"Text Color Select", &text.selected, "Color - Selected (ARGB) ", colour},
            {"Text Color Rollover", &text.hovered, "Color - Rollover  (ARGB) ", colour}};
}

bool Options_UpgradeSSelect::ReadCustomData(ScriptLines& lines) {
    look = {};
    ReadCustomFields(lines, look.ListFields());
    return true;
}

bool Options_UpgradeSSelect::WriteCustomData(ScriptWriter& out) const {
    WriteCustomFields(out, Look(look).ListFields());
    return true;
}

bool Options_UpgradeSSelect::EditCustomData() {
    EditCustomFields("Options Editor - UpgradeSSelect Custom Data", look.ListFields());
    Initialize();
    return true;
}
