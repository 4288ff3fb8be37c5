// The tree of a vehicle's class packages and upgrade levels. A press selects one and shows it on the vehicle.
//
// With career buttons in the menus, rows say what is owned, and a header carries a glyph for each of its icon
// levels after a tab character: 0xF2 not owned, 0xF3 owned, 0xF4 installed, each 3 more while it is shown.
// Without them a press fits the level for nothing.
#pragma once

#include <vector>

#include "screens/lists/foldingtree.h"

struct UpgradeTarget;

class Options_UpgradeTreeScrollBox : public Options_TreeScrollBox {
  public:
    void OnPageEnter() override;
    int OnMousePress() override;
    void AfterUpdate() override;

  private:
    static constexpr int packages = -1;
    struct Branch {
        int type;    // index among the vehicle's upgrade types, or `packages`
        int header;  // the header's row; a row for each leaf follows
        int leaves;
    };

    void AddBranch(int type, std::string_view title, size_t leaves);
    bool IsBuiltFor(const UpgradeTarget& target) const;
    void RefreshTexts();
    void RefreshBranch(const UpgradeTarget& target, const Branch& branch);

    std::vector<Branch> branches;
};
