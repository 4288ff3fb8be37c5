#include "screens/upgrades/upgradetree.h"

#include "content/career/career.h"
#include "foundation/text.h"
#include "screens/menustate.h"
#include "screens/upgrades/upgradeselection.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

namespace {

enum Ownership { notOwned, owned, installed, ownershipCount };

struct Leaf {
    std::string_view name;
    int icon;
    Ownership ownership;
    bool shown;
};

Ownership GetOwnership(bool isOwned, bool isInstalled) {
    return !isOwned ? notOwned : isInstalled ? installed : owned;
}

Leaf DescribePackage(const UpgradeTarget& target, int index) {
    const UpgradeClass& package = target.upgrades.classes[size_t(index)];
    const CareerVehicle* car = target.owned;
    return {package.name, index,
            GetOwnership(car && car->OwnsPackage(package), car && car->HasPackageInstalled(package)),
            target.IsPackageShown(package)};
}

Leaf DescribeLevel(const UpgradeTarget& target, const UpgradeType& type, int index) {
    const UpgradeLevel& level = type.levels[size_t(index)];
    const CareerVehicle* car = target.owned;
    return {
        level.name, std::clamp(level.IconLevel, 0, UpgradeList::levelCount - 1),
        GetOwnership(car && car->OwnsLevel(&type, index), car && car->upgrades.GetLevel(type.name) == index),
        menuState.currentUpgrades.GetLevel(type.name) == index};
}

std::string FormatCareerRow(const Leaf& leaf) {
    constexpr const char* words[2][ownershipCount] = {{"", "(owned)", "(installed)"},
                                                      {"*", "(owned) *", "(installed) *"}};
    return TranslateText(leaf.name) + ' ' + TranslateText(words[leaf.shown][leaf.ownership]);
}

// Where several levels share an icon, it shows the state of the best one.
void MarkIcon(std::string& glyphs, const Leaf& leaf) {
    constexpr int firstGlyph = 0xF2;
    glyphs.resize(std::max(glyphs.size(), size_t(leaf.icon) + 1), char(firstGlyph));
    const int before = uint8_t(glyphs[size_t(leaf.icon)]) - firstGlyph;
    const bool shown = leaf.shown || before >= ownershipCount;
    glyphs[size_t(leaf.icon)] =
        char(firstGlyph + std::max<int>(before % ownershipCount, leaf.ownership) + shown * ownershipCount);
}

void SelectPackage(const UpgradeTarget& target, int index) {
    const UpgradeClass& package = target.upgrades.classes[size_t(index)];
    target.ShowPackage(package);
    menuState.SelectedUpgradeType = classPackages;
    menuState.SelectedUpgradeLevel = index;
    menuState.SelectedUpgradePrice = target.owned->GetPackagePrice(package);
    menuState.SelectedUpgradeDescription = TranslateText(
        "This is a standard class package which is used by AIs.  It is also used in multiplayer if the "
        "server has set fixed upgrades.");
    if (!menuState.CareerButtonsPresent) career.GiveUpgradePackage(*target.owned, package);
}

void SelectLevel(const UpgradeTarget& target, const UpgradeType& type, int index) {
    const UpgradeLevel& level = type.levels[size_t(index)];
    target.ShowLevel(type.name, index);
    menuState.SelectedUpgradeType = type.name;
    menuState.SelectedUpgradeLevel = index;
    menuState.SelectedUpgradePrice = level.Price;
    menuState.SelectedUpgradeDescription = level.Description.empty() ? "N/A" : level.Description;
    menuState.SelectedUpgradeMinimumClass = level.MinimumClass;
    if (type.Incremental && index > 1)
        menuState.SelectedUpgradePrerequisite = type.levels[size_t(index - 1)].name;
    if (!menuState.CareerButtonsPresent) career.GiveUpgrade(*target.owned, &type, index);
}

}  // namespace

void Options_UpgradeTreeScrollBox::OnPageEnter() {
    const UpgradeTarget target = UpgradeTarget::Begin();
    const VehicleUpgrades& upgrades = target.upgrades;
    ClearUpgradeSelection();
    ClearItems();
    branches.clear();
    if (upgrades.HasClassPackages) AddBranch(packages, classPackages, upgrades.classes.size());
    for (int i = 0; const UpgradeType& type : upgrades.types) AddBranch(i++, type.name, type.levels.size());
    RefreshTexts();
    LayoutItems();
}

void Options_UpgradeTreeScrollBox::AddBranch(int type, std::string_view title, size_t leaves) {
    constexpr int leafMargin = 50;
    branches.push_back({type, GetItemCount(), int(leaves)});
    SetItemFrame(AddRow(0, title), openHeaderFrame);
    for (size_t i = 0; i < leaves; ++i) AddRow(Row::leafLevel + 1, " ").leftMargin = leafMargin;
}

// Whether the tree still fits the vehicle, which another widget of the page may have changed.
bool Options_UpgradeTreeScrollBox::IsBuiltFor(const UpgradeTarget& target) const {
    const VehicleUpgrades& upgrades = target.upgrades;
    return std::ranges::all_of(branches, [&](const Branch& branch) {
        if (branch.type == packages) return upgrades.classes.size() == size_t(branch.leaves);
        return size_t(branch.type) < upgrades.types.size() &&
               upgrades.types[size_t(branch.type)].levels.size() == size_t(branch.leaves);
    });
}

void Options_UpgradeTreeScrollBox::AfterUpdate() {
    RefreshTexts();
    Options_TreeScrollBox::AfterUpdate();
}

void Options_UpgradeTreeScrollBox::RefreshTexts() {
    const UpgradeTarget target;
    if (!IsBuiltFor(target)) return;
    for (const Branch& branch : branches) RefreshBranch(target, branch);
}

void Options_UpgradeTreeScrollBox::RefreshBranch(const UpgradeTarget& target, const Branch& branch) {
    const UpgradeType* type = branch.type == packages ? nullptr : &target.upgrades.types[size_t(branch.type)];
    const bool careerForm = menuState.CareerButtonsPresent;
    std::string glyphs;
    for (int i = 0; i < branch.leaves; ++i) {
        const Leaf leaf = type ? DescribeLevel(target, *type, i) : DescribePackage(target, i);
        Row& row = *GetItem<Row>(branch.header + 1 + i);
        row.text = careerForm ? FormatCareerRow(leaf) : leaf.name;
        MarkIcon(glyphs, leaf);
        if (const bool fitted = leaf.ownership == installed; !careerForm && fitted != (row.state == Row::on))
            SetItemFrame(row, fitted ? selectedLeafFrame : leafFrame);
    }
    GetItem<Row>(branch.header)->text =
        TranslateText(type ? type->name : classPackages) + (careerForm ? '\t' + glyphs : "");
}

int Options_UpgradeTreeScrollBox::OnMousePress() {
    const int answer = Options_TreeScrollBox::OnMousePress();
    if (!GetItemAtPointer() || !GetCurrentItem()) return answer;
    ClearUpgradeSelection();
    const UpgradeTarget target;
    if (!target.owned || !IsBuiltFor(target)) return answer;
    for (const Branch& branch : branches) {
        const int leaf = currentIndex - branch.header - 1;
        if (leaf < 0 || leaf >= branch.leaves) continue;
        branch.type == packages ? SelectPackage(target, leaf)
                                : SelectLevel(target, target.upgrades.types[size_t(branch.type)], leaf);
    }
    RefreshTexts();
    return answer;
}
