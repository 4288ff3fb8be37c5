// A scroll box of rows that a click turns on and off, as for a filter: wanted, demanded, excluded or unused.
#pragma once

#include <string>
#include <string_view>

#include "screens/lists/rowlists.h"

class Options_FilterScrollBox : public Options_SelectableScrollBox {
  public:
    using Row = Options_SelectableBoolData;
    enum RowFrame { wantedFrame = 6, demandedFrame = 8, excludedFrame = 10, unusedFrame = 12 };

    int OnMousePress() override;  // the row goes on to its next state
    void AfterUpdate() override;

    virtual void SetItemFrame(Row& row, int frame);  // also sets the state that the frame stands for

    Row& AddRow(std::string_view text, int rowState);  // the text is its data too
    static int GetFrameOf(int rowState);
    std::string BuildFilterExpression() const;  // "|GT&WET!OLD"

    bool allowAllOff = true;  // false: a click that would leave every row unused does nothing

  private:
    bool IsAnotherInUse(const Row& row) const;
};
