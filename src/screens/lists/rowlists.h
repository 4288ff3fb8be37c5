// Scroll boxes of text rows: the base of the application's lists, the check-list and the tree.
//
// The check-list and the tree show a row's state by the attribute set's frames from 6 on, two for each state:
// at rest, with FONT1, and under the pointer, with FONT2.
#pragma once

#include <string>
#include <string_view>

#include "screens/lists/listitems.h"
#include "ui/widgets/scrollbox.h"

// Scrolls row by row. Fonts: a row, the hovered one, the current one.
class Options_OvalRacingScrollBox : public Options_ScrollBox {
  public:
    void Initialize() override;
    void AfterUpdate() override;

    int lastHoveredRow = -1, lastSelectedRow = -1;
};

class Options_SelectableScrollBox : public Options_OvalRacingScrollBox {
  public:
    void DrawHighlight(OptionsSurface* surface, int x, int y) override;  // no further than an indented row

  protected:
    static constexpr int firstRowFrame = 6, lastRowFrame = 13;
    static constexpr int hoveredFrame = 1;  // added to a state's frame

    // The frame's picture and font. False, with the default font, for another than those of rows.
    bool ShowFrame(Options_SelectableData& row, int frame);
    // The rows that the pointer has left and entered since the last call; each may be none.
    struct HoverChange {
        int left = -1, entered = -1;
    };
    HoverChange TakeHoverChange();
};

class Options_FilterScrollBox : public Options_SelectableScrollBox {
  public:
    using Row = Options_SelectableBoolData;
    enum RowFrame { wantedFrame = 6, demandedFrame = 8, excludedFrame = 10, unusedFrame = 12 };

    int OnMousePress() override;  // the row goes on to its next state
    void AfterUpdate() override;

    virtual void SetItemFrame(Row& row, int frame);  // and the state that the frame stands for

    Row& AddRow(std::string_view text, int rowState);  // the text is its data too
    static int GetFrameOf(int rowState);
    std::string BuildFilterExpression() const;  // "|GT&WET!OLD"

    bool allowAllOff = true;  // else a click that would leave every row unused does nothing

  private:
    bool IsAnotherInUse(const Row& row) const;
};

// Rows stand in the order of the unfolded tree.
class Options_TreeScrollBox : public Options_SelectableScrollBox {
  public:
    using Row = Options_SelectableTreeData;
    enum RowFrame { leafFrame = 6, selectedLeafFrame = 8, closedHeaderFrame = 10, openHeaderFrame = 12 };

    int OnMousePress() override;  // selects a leaf; opens or closes a header, which leaves no current item
    void AfterUpdate() override;
    void PositionItems() override;

    virtual void SetItemFrame(Row& row, int frame);  // and the state that the frame stands for

    // Closed, or not selected.
    Row& AddRow(int level, std::string_view text, std::string_view data = {});
    static int GetFrameOf(const Row& row);

  private:
    int GetRowsThatFit() const;
    void RevealLeaves(int header);
};
