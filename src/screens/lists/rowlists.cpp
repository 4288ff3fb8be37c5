#include "screens/lists/rowlists.h"

void Options_OvalRacingScrollBox::Initialize() {
    Options_ScrollBox::Initialize();
    snap = true;
    scrollStep = 1;
}

void Options_OvalRacingScrollBox::AfterUpdate() {
    constexpr int plainFont = 1, hoveredFont = 2, currentFont = 3;
    const auto setFont = [&](int index, int font) {
        if (auto* row = GetItem<Options_MenuItemText>(index)) row->SetFont(GetFontName(font));
    };
    if (!IsUnderPointer()) hoveredIndex = -1;
    if (currentIndex != lastSelectedRow) setFont(lastSelectedRow, plainFont);
    setFont(lastHoveredRow, plainFont);
    setFont(currentIndex, currentFont);
    if (hovering) setFont(hoveredIndex, hoveredFont);
    lastSelectedRow = currentIndex, lastHoveredRow = hoveredIndex;
}

void Options_SelectableScrollBox::DrawHighlight(OptionsSurface* surface, int x, int y) {
    if (drawHighlights && currentHighlight) DrawCropped(surface, x, y, area);
}

bool Options_SelectableScrollBox::ShowFrame(Options_SelectableData& row, int frame) {
    const bool ofRow = frame >= firstRowFrame && frame <= lastRowFrame;
    if (ofRow) row.SetSurface(GetStateSurface(*this, frame));
    row.SetFont(ofRow ? GetFontName(frame % 2 == hoveredFrame ? 2 : 1) : std::string_view());
    return ofRow;
}

Options_SelectableScrollBox::HoverChange Options_SelectableScrollBox::TakeHoverChange() {
    const int now = hovering ? hoveredIndex : -1;
    return now == lastHoveredRow ? HoverChange() : HoverChange{std::exchange(lastHoveredRow, now), now};
}
