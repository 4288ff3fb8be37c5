// The list box: rows of text with a selection and a scroll bar.
//
// Offset pairs: 0 and 1 enclose the thumb's track, with the arrows above and below it; 2 and 3 enclose the
// rows. CAPTION2 is the column layout of the rows, CAPTION3 the gap between them. The first font is for usual
// rows, the second for the selected row, the third for the hovered one.
#pragma once

#include <deque>
#include <memory>
#include <set>
#include <string>
#include <string_view>

#include "ui/widgets/selectboxitem.h"

// What a row may have besides its text: `AddItem("Wren\t12", {.data2 = file})`.
struct RowOptions {
    std::string_view layout = {};  // empty: the list's own layout
    std::string_view data1 = {}, data2 = {};
    bool atFront = false;
    uint32_t value = fontColour;
    OptionsSurface* icon = nullptr;
};

class Options_ScrollingSelect : public Options_BaseGizmo {
  public:
    enum Frame { unclicked, clickedUp, clickedDown, sliderHandle, rowHighlight };

    void Draw() override { DrawList(); }
    void OnWheelUp() override { ScrollUp(); }
    void OnWheelDown() override { ScrollDown(); }
    int OnMousePress() override;
    int OnMouseRelease() override;
    void OnMouseMove() override;
    void Initialize() override { Layout(); }
    void Update() override;

    // Called when a row was selected, by a click or by `SelectIndex`. An override may refill the list, which
    // destroys `row`.
    virtual void OnSelect(const Options_SelectBoxItem& /*row*/) {}
    virtual void OnItemAdded(std::string_view /*text*/) {}

    // --- rows; an index out of range gives null, "" or false ---------------------------------------------
    virtual void AddItem(std::string_view text, const RowOptions& options = {});
    void AddWrappedText(std::string_view text, uint32_t value = fontColour, OptionsSurface* icon = nullptr);
    // Empty data and a value of 0 leave the row's old ones unchanged.
    bool SetItem(int index, std::string_view text, std::string_view data1 = {}, std::string_view data2 = {},
                 uint32_t value = 0);
    void RemoveItemAt(int index);                  // the selected index stays the same
    void RemoveItemByText(std::string_view text);  // the first row is selected afterwards
    void ClearItems();
    void SortByColumn(int column);  // the row with the largest number comes first

    int GetItemCount() const { return int(rows.size()); }
    Options_SelectBoxItem* GetItem(int index) const;
    std::string_view GetItemText(int index) const;
    bool ContainsText(std::string_view text) const { return FindText(text) >= 0; }

    // --- the selection -----------------------------------------------------------------------------------
    bool SelectIndex(int index, bool scrollIntoView = false);  // an index out of range selects nothing
    bool SelectByText(std::string_view text, bool scrollIntoView = false);
    void SetSelectable(bool on) { selectable = on; }
    int GetSelectedIndex() const { return selectedRow; }  // -1 for none
    Options_SelectBoxItem* GetSelectedItem() const { return GetItem(selectedRow); }
    std::string_view GetSelectedText() const { return GetItemText(selectedRow); }
    std::string_view GetSelectedData() const;  // the row's `data2`
    std::string_view GetSelectedColumnText(int column) const;

    // --- the view ----------------------------------------------------------------------------------------
    void Layout();
    virtual void ScrollUp() { ScrollTo(topRow - 1); }
    virtual void ScrollDown() { ScrollTo(topRow + 1); }
    virtual void ScrollToEnd() { ScrollTo(GetItemCount()); }
    void PageUp() { ScrollTo(topRow - visibleRows); }
    void PageDown() { ScrollTo(topRow + visibleRows); }
    void ScrollTo(int row);                             // scrolls the row to the top, as far as possible
    int ItemIndexAt(int y, bool clampToVisible) const;  // -1 for none
    int GetRowPitch() const;
    int GetRowTop(int visibleRow) const;

    struct TextRange {
        int x1 = 0, x2 = 0;
    };
    virtual TextRange GetRowTextRange() const;
    virtual void DrawRows();
    virtual void DrawList();

    bool translateItems = true;
    int maxRows = -1;  // if not negative, the oldest rows beyond this number are deleted
    int textMargin = 5;
    int selectedRow = -1, hoverRow = -1;
    int topRow = 0;
    // Calculated by `Layout`, except for `rowGap`, which `AddItem` takes from CAPTION3.
    int rowHeight = 0, rowGap = 0, visibleRows = 0, maxTopRow = 0;

  private:
    enum class Held { nothing, up, down, thumb };

    int FindText(std::string_view text) const;
    bool HasScrollColumn() const { return GetX2() > 0; }
    void PressScrollColumn(int y);
    MenuPen GetRowPen(int index);

    std::deque<std::unique_ptr<Options_SelectBoxItem>> rows;
    std::set<std::string, std::less<>> notFonts;  // `data1` texts that turned out not to name a font
    bool selectable = true;
    Held held = Held::nothing;
    int listHeight = 0, trackLength = 1, thumbHeight = 0, thumbPos = 0, thumbGrab = 0;
};
