// A box of items that fold out: class packages, skins, and the levels of each upgrade type. A choice is
// fitted at once and costs nothing.
#pragma once

#include <vector>

#include "ui/script/customfields.h"
#include "ui/widgets/foldoutchoices.h"
#include "ui/widgets/scrollbox.h"

struct UpgradeTarget;

class Options_UpgradeSSelect : public Options_ScrollBox {
  public:
    using Item = Options_FurledMenuItem;

    void Initialize() override;
    void OnPageEnter() override;
    bool Contains(int x, int y) const override;
    void AfterUpdate() override;
    int OnPress() override;

    bool ReadCustomData(ScriptLines& lines) override;
    bool WriteCustomData(ScriptWriter& out) const override;
    bool EditCustomData() override;

  private:
    struct Look {
        int choiceWidth = 200, choiceHeight = 35, expandsUp = 1;
        Item::Colours text, tab;

        std::vector<CustomField> ListFields();
    };

    Item& AddChoiceItem(std::string_view label);
    void ShowInstalled(const UpgradeTarget& target);
    void Choose(const Item& item, int choice);

    Look look;
    Item *packageItem = nullptr, *skinItem = nullptr;
    std::vector<Item*> typeItems;  // in the vehicle's order
};
