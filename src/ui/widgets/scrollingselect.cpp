// How a list box is laid out, scrolled and drawn.
#include "ui/widgets/scrollingselect.h"

#include <algorithm>
#include <cstdlib>

#include "ui/optionsscreens.h"

namespace {

constexpr int rowsStartPair = 2, rowsEndPair = 3;

int PositiveOr(int place, int otherwise) { return place > 0 ? place : otherwise; }

// The place in `newRange` that is the same share of it as `place` is of `range`.
int Rescale(int place, int range, int newRange) {
    return range > 0 ? int(double(place) / range * newRange + 0.5) : 0;
}

}  // namespace

// --- the layout -----------------------------------------------------------------------------------

void Options_ScrollingSelect::Layout() {
    rowHeight = screens ? GetPen().Measure("Ttgjz").height : 0;
    listHeight = visibleRows = maxTopRow = thumbHeight = trackLength = 0;
    if (rowHeight <= 0) return;
    const int rowsEnd = GetOffsetPairY(rowsEndPair);
    listHeight = rowsEnd > 0 ? rowsEnd - GetOffsetPairY(rowsStartPair) : Height();
    visibleRows = std::max(listHeight / GetRowPitch(), 0);
    maxTopRow = std::max(GetItemCount() - visibleRows, 0);
    if (const OptionsFrame* thumb = GetStateFrame(sliderHandle)) thumbHeight = thumb->Height();
    trackLength = std::max(GetY2() - thumbHeight - GetY1(), 0);
    topRow = std::clamp(topRow, 0, maxTopRow);
    if (held != Held::thumb) thumbPos = Rescale(topRow, maxTopRow, trackLength);
}

int Options_ScrollingSelect::GetRowPitch() const { return std::max(rowGap + rowHeight, 1); }

void Options_ScrollingSelect::ScrollTo(int row) {
    topRow = std::max(row, 0);
    Layout();
}

int Options_ScrollingSelect::GetRowTop(int visibleRow) const {
    return PositiveOr(GetOffsetPairY(rowsStartPair), top) + visibleRow * GetRowPitch();
}

Options_ScrollingSelect::TextRange Options_ScrollingSelect::GetRowTextRange() const {
    return {PositiveOr(GetOffsetPairX(rowsStartPair), left + textMargin),
            PositiveOr(GetOffsetPairX(rowsEndPair), (GetOffsetPoint(0) ? GetX1() : right) - textMargin)};
}

int Options_ScrollingSelect::ItemIndexAt(int y, bool clampToVisible) const {
    if (rowHeight == 0 || y <= top || y >= bottom) return -1;
    const int index = topRow + std::max((y - GetRowTop(0)) / GetRowPitch(), 0);
    return clampToVisible ? std::min({index, topRow + visibleRows - 1, GetItemCount() - 1}) : index;
}

// --- the mouse ------------------------------------------------------------------------------------

int Options_ScrollingSelect::OnMousePress() {
    const MenuPoint at = GetPointer();
    held = Held::nothing;
    if (HasScrollColumn() && at.x > GetX1() && at.x <= right) {
        PressScrollColumn(at.y);
    } else if (!selectable) {
        SetState(unclicked);
        return refused;
    } else if (rowHeight != 0) {
        SelectIndex(ItemIndexAt(at.y, true));
    }
    SetState(held == Held::up ? clickedUp : held == Held::down ? clickedDown : unclicked);
    return OnPress();
}

void Options_ScrollingSelect::PressScrollColumn(int y) {
    const int thumbTop = GetY1() + thumbPos;
    if (y < GetY1()) {
        held = Held::up;
        ScrollUp();
    } else if (y >= GetY2()) {
        held = Held::down;
        ScrollDown();
    } else if (thumbHeight > 0) {
        if (y < thumbTop)
            PageUp();
        else if (y > thumbTop + thumbHeight)
            PageDown();
        else
            held = Held::thumb, thumbGrab = y - thumbTop;
    }
}

void Options_ScrollingSelect::OnMouseMove() {
    constexpr float repeatDelay = 0.25f;  // s
    if (held == Held::thumb && maxTopRow > 0) {
        thumbPos = std::clamp(GetPointer().y - thumbGrab - GetY1(), 0, trackLength);
        topRow = Rescale(thumbPos, trackLength, maxTopRow);
    }
    if (screens->GetDragTime() <= repeatDelay) return;
    if (held == Held::up) ScrollUp();
    if (held == Held::down) ScrollDown();
}

int Options_ScrollingSelect::OnMouseRelease() {
    held = Held::nothing;
    SetState(unclicked);
    return OnClick();
}

void Options_ScrollingSelect::Update() {
    const MenuPoint at = GetPointer();
    hoverRow = HasScrollColumn() && at.x > left && at.x <= right ? ItemIndexAt(at.y, true) : -1;
}

// --- drawing --------------------------------------------------------------------------------------

void Options_ScrollingSelect::DrawList() {
    Layout();
    if (maxTopRow > 0)
        DrawSprite(GetStateFrame(sliderHandle), GetX1(),
                   std::min(std::max(GetY1() + thumbPos, top), bottom - thumbHeight));
    DrawRows();
}

MenuPen Options_ScrollingSelect::GetRowPen(int index) {
    const int marked = index == selectedRow ? 2 : index == hoverRow ? 3 : 0;
    if (const OptionsFont* font = marked ? screens->FindFont(GetFontName(marked)) : nullptr)
        return font->GetPen();
    const std::string& named = GetItem(index)->data1;
    if (!named.empty() && !notFonts.contains(named)) {
        if (screens->LoadFont(named)) return screens->GetPen(named);
        notFonts.insert(named);
    }
    return GetPen();
}

void Options_ScrollingSelect::DrawRows() {
    Layout();
    const auto [x1, x2] = GetRowTextRange();
    const OptionsFrame* highlight = GetStateFrame(rowHighlight);
    for (int index = topRow; index < std::min(topRow + visibleRows, GetItemCount()); ++index) {
        const int y = GetRowTop(index - topRow);
        for (const int marked : {hoverRow, selectedRow})
            if (highlight && index == marked)
                DrawSprite(highlight, GetOffsetPairX(rowsStartPair),
                           y - std::abs(highlight->Height() - rowHeight) / 2);
        Options_SelectBoxItem& row = *GetItem(index);
        row.Attach(screens, layer, page);
        row.translate = translateItems;
        row.SetRect({x1, y, x2, y + rowHeight});
        row.DrawWith(WithColour(GetRowPen(index), row.value));
    }
}
