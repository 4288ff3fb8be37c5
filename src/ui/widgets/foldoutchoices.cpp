#include "ui/widgets/foldoutchoices.h"

#include <algorithm>

#include "ui/optionsscreens.h"

namespace {
int HeightOf(const OptionsSurface* surface) { return surface ? surface->height : 0; }
}  // namespace

// The top of the entries, which lie between the two ends of the panel.
int Options_FurledMenuItem::GetEntriesTop(int top) const {
    return opensUpward ? top - HeightOf(bottomSurface) - GetEntriesHeight()
                       : top + height + HeightOf(topSurface);
}

bool Options_FurledMenuItem::HitTestEntries(int pointX, int pointY) {
    const int down = pointY - GetEntriesTop(y);
    const bool hit = open && pointX >= x && pointX <= x + rowWidth && down >= 0 && down < GetEntriesHeight();
    hoveredEntry = hit ? std::max(down - 1, 0) / rowHeight : -1;
    return hit;
}

// Draws the text in the middle of the box. A text that is too wide or too high begins at the box's edge.
void Options_FurledMenuItem::DrawCentred(std::string_view text, int font, uint32_t colour,
                                         const MenuRect& box) const {
    const MenuPen pen = owner.screens->GetPen(owner.GetFontName(font)).Coloured(colour);
    text = Translated(text);
    const MenuSize size = pen.Measure(text);
    pen.Draw(text, box.left + std::max((box.Width() - size.width) / 2, 0),
             box.top + std::max((box.Height() - size.height) / 2, 0));
}

void Options_FurledMenuItem::DrawAt(int left, int top) {
    const MenuRect place = MenuRect::At(left, top, width, height);
    if (!Intersect(place, clip)) return;
    Options_MenuItemSurface::DrawAt(left, top);
    DrawCentred(caption, 1, captionColours.Pick(open, hovered), place);
    if (open) DrawPanel(left, top);
}

void Options_FurledMenuItem::DrawPanel(int left, int top) {
    const int first = GetEntriesTop(top);
    owner.DrawSprite(topSurface, left, first - HeightOf(topSurface), rowWidth, HeightOf(topSurface));
    owner.DrawSprite(middleSurface, left, first, rowWidth, GetEntriesHeight());
    owner.DrawSprite(bottomSurface, left, first + GetEntriesHeight(), rowWidth, HeightOf(bottomSurface));
    for (int i = 0; i < int(entries.size()); ++i)
        DrawCentred(entries[size_t(i)], 2, entryColours.Pick(i == selectedEntry, i == hoveredEntry),
                    MenuRect::At(left, first + i * rowHeight, rowWidth, rowHeight));
}
