// Scroll boxes of text rows: the base of the application's lists, the check-list and the tree.
//
// The check-list and the tree show a row's state by the attribute set's frames from 6 on, two for each state:
// at rest, with FONT1, and under the pointer, with FONT2.
#pragma once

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
    void DrawHighlight(OptionsSurface* surface, int x, int y) override;  // cut off at the edge of the box

  protected:
    static constexpr int firstRowFrame = 6, lastRowFrame = 13;
    static constexpr int hoveredFrame = 1;  // added to a state's frame

    // Sets the row's picture and font for the frame. False, with the default font, for a frame that is none
    // of the rows'.
    bool ShowFrame(Options_SelectableData& row, int frame);
    // The rows that the pointer has left and entered since the last call; each may be none.
    struct HoverChange {
        int left = -1, entered = -1;
    };
    HoverChange TakeHoverChange();
};
