// The widgets of a vehicle's upgrades.
#include "foundation/text.h"
#include "screens/lists/descriptiontemplate.h"
#include "screens/menustate.h"
#include "screens/upgrades/upgradechoices.h"
#include "screens/upgrades/upgradeselection.h"
#include "screens/upgrades/upgradetree.h"
#include "screens/widgetfactory.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

namespace {

// Every level of every type, for makers of vehicles: a click shows it, and the career gains nothing.
class Options_SelBoxDevUpgradeList : public Options_ScrollingSelect {
  public:
    void OnPageEnter() override { Rebuild(UpgradeTarget::Begin()); }

    int OnClick() override {
        constexpr int gapToScrollBar = 15;
        const auto row = size_t(ItemIndexAt(GetPointer().y, false));
        if (GetPointer().x < GetX1() - gapToScrollBar && row < levels.size())
            UpgradeTarget::ShowLevel(levels[row].first, levels[row].second);
        const int firstShown = topRow;
        Rebuild(UpgradeTarget());
        ScrollTo(firstShown);
        return handled;
    }

  private:
    void Rebuild(const UpgradeTarget& target) {
        ClearItems();
        levels.clear();
        for (const UpgradeType& type : target.upgrades.types)
            for (int i = 0; const UpgradeLevel& level : type.levels) {
                const bool shown = menuState.currentUpgrades.GetLevel(type.name) == i;
                AddItem(FormatText("%s Level %d%s: %s", type.name.c_str(), i, shown ? "*" : "",
                                   level.name.c_str()));
                levels.emplace_back(type.name, i++);
            }
    }

    std::vector<std::pair<std::string, int>> levels;  // by row: type and level
};

class Options_UpgradeDescription : public Options_GenericScrollableText {
  public:
    std::string GetSourceKey() override { return Compose(); }
    std::string FillText() override { return Compose(); }

  private:
    static std::string Compose() {
        const int32_t price = menuState.SelectedUpgradePrice;
        const std::pair<std::string_view, std::string> parts[] = {
            {"Price:", price != 0 ? FormatThousands(price) : ""},
            {"Description:", menuState.SelectedUpgradeDescription},
            {"Prerequisite:", menuState.SelectedUpgradePrerequisite},
            {"Minimum Class:", menuState.SelectedUpgradeMinimumClass}};
        std::string text;
        for (const auto& [label, value] : parts)
            if (!value.empty()) text += TranslateText(label) + ' ' + TranslateText(value) + "\n\n";
        return text;
    }
};

}  // namespace

NewWidget CreateUpgradeWidget(WidgetType type) {
    static constexpr WidgetMaker table[] = {
        {APP_Selbox_DevUpgradeList, MakeGizmo<Options_SelBoxDevUpgradeList>},
        {APP_Selbox_UpgradeTreeList, MakeGizmo<Options_UpgradeTreeScrollBox>},
        {APP_Selbox_UpgradeDescription, MakeGizmo<Options_UpgradeDescription>},
        {APP_Selbox_UpgradeButtonList, MakeGizmo<Options_UpgradeSSelect>}};
    return MakeFromTable(table, type);
}
