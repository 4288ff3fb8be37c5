// A scroll box of rows that fold out: leaves below their headers.
#pragma once

#include <string_view>

#include "screens/lists/rowlists.h"

// Rows stand in the order of the unfolded tree.
class Options_TreeScrollBox : public Options_SelectableScrollBox {
  public:
    using Row = Options_SelectableTreeData;
    enum RowFrame { leafFrame = 6, selectedLeafFrame = 8, closedHeaderFrame = 10, openHeaderFrame = 12 };

    int OnMousePress() override;  // selects a leaf; opens or closes a header, which leaves no current item
    void AfterUpdate() override;
    void PositionItems() override;

    virtual void SetItemFrame(Row& row, int frame);  // also sets the state that the frame stands for

    // Adds a closed header, or a leaf that is not selected.
    Row& AddRow(int level, std::string_view text, std::string_view data = {});
    static int GetFrameOf(const Row& row);

  private:
    int GetRowsThatFit() const;
    void RevealLeaves(int header);
};
