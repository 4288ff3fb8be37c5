// A box of menu items in rows and columns, with arrows and a thumb for scrolling. One item is current, and
// one is hovered. The box's owner adds the items and calls `LayoutItems`.
//
// Each two offset pairs enclose a zone: the back arrow, the forward arrow, the items, and the thumb's track.
// CAPTION2 holds the gap between rows, the gap between columns, and "l", "c" or "r" for the alignment.
#pragma once

#include <memory>
#include <vector>

#include "ui/widgets/menuitem.h"

class Options_ScrollBox : public Options_BaseGizmo {
  public:
    enum Frame {
        idle = 0,
        scrollingBack = 2,
        scrollingForward = 3,
        nothingToScroll = 4,
        thumbFrame = 5,
        currentHighlightFrame = 6,
        hoverHighlightFrame = 7
    };

    void Draw() override;
    void OnLostFocus() override;
    void OnWheelUp() override;
    void OnWheelDown() override;
    int OnMousePress() override;
    int OnMouseRelease() override;
    void Initialize() override;
    void Update() override;

    virtual void DrawHighlight(OptionsSurface* surface, int x, int y);
    virtual void DrawItems();
    virtual void AfterUpdate() {}  // called every frame
    virtual void OnHoverItemChanged(int /*index*/) {}
    virtual void SetCurrentItem(int index) { currentIndex = index; }
    virtual void SelectHoveredItem();
    virtual void PositionItems();

    // --- items -------------------------------------------------------------------------------------------
    void AddItem(std::unique_ptr<Options_BaseMenuItem> item) { items.push_back(std::move(item)); }
    // Makes an item for this box: `auto& row = AddItem<Options_MenuItemText>();`
    template <class Item, class... Arguments>
    Item& AddItem(Arguments&&... arguments) {
        items.push_back(std::make_unique<Item>(*this, std::forward<Arguments>(arguments)...));
        return static_cast<Item&>(*items.back());
    }
    void ClearItems();
    void LayoutItems();
    int GetItemCount() const { return int(items.size()); }
    // The functions that give an item give null for an index out of range, and for an item of another class.
    template <class Item = Options_BaseMenuItem>
    Item* GetItem(int index) const {
        return index >= 0 && index < GetItemCount() ? dynamic_cast<Item*>(items[size_t(index)].get())
                                                    : nullptr;
    }
    template <class Item = Options_BaseMenuItem>
    Item* GetCurrentItem() const {
        return GetItem<Item>(currentIndex);
    }
    template <class Item = Options_BaseMenuItem>
    Item* GetItemAtPointer() const {
        return hovering ? GetItem<Item>(hoveredIndex) : nullptr;
    }

    // --- scrolling; a negative step means `scrollStep`. False when there is nothing further to scroll ---
    bool ScrollBack(int step = -1);
    bool ScrollForward(int step = -1);
    void ScrollTo(int offset);  // limited to the ends
    int GetRowPitch() const { return largestHeight + rowGap; }
    int GetColumnPitch() const { return largestWidth + columnGap; }

    std::vector<std::unique_ptr<Options_BaseMenuItem>> items;
    int currentIndex = 0, hoveredIndex = -1;
    bool vertical = true;  // else there is one row, which scrolls sideways
    bool snap = false;     // the box scrolls by whole rows, and shows only whole items
    int scrollStep = 10;   // in design units, or with `snap` in rows
    int scrollOffset = 0, maxScrollOffset = 0;
    bool drawHighlights = true;
    OptionsSurface *currentHighlight = nullptr, *hoverHighlight = nullptr, *thumbSurface = nullptr;
    MenuRect area;  // the zone of the items
    int alignment = Justify::left;
    int rowGap = 0, columnGap = 0;

  protected:
    static constexpr int wheelStep = 32;

    // How many whole pitches fit into the length.
    static int CountSteps(int length, int pitch) { return pitch > 0 ? length / pitch : 0; }
    void TrackPointer();  // finds the hovered item
    bool IsWhollyInside(const Options_BaseMenuItem& item) const;

    bool pressed = false;
    bool hovering = false;  // an item is under the pointer, inside the area

  private:
    enum class TrackMode { none, pagingBack, pagingForward, dragging };

    void ParseLayoutCaption();
    int GetPitch() const { return vertical ? GetRowPitch() : GetColumnPitch(); }
    int GetStepLength(int step) const;
    int GetThumbLength() const;
    int GetThumbTravel() const;
    double GetThumbPosition() const;
    int GetPointerOnTrack() const;
    int GetOffsetAt(double thumbPosition) const;
    void PressTrack();
    void FollowTrack(bool mayStep);
    void DrawThumb();

    MenuRect backArrow, forwardArrow, track;
    Frame scrollState = nothingToScroll;
    TrackMode trackMode = TrackMode::none;
    double thumbGrab = 0;   // where the thumb is held; a fraction, since one unit may stand for many rows
    float repeatClock = 0;  // s
    int rows = 0, columns = 0, largestWidth = 0, largestHeight = 0;
};
