#include "screens/lists/listitems.h"

#include "ui/optionsscreens.h"

void Options_SelectableData::DrawAt(int left, int top) {
    const MenuRect place = MenuRect::At(left, top, width, height);
    if (!Intersect(place, clip)) return;
    Options_MenuItemSurface::DrawAt(left, top);
    const std::string_view laterFont =
        owner.GetFontName(4).empty() ? std::string_view(fontName) : owner.GetFontName(4);
    std::string_view columns = text, offsets = owner.caption3;
    for (std::string_view font = fontName; !columns.empty(); font = laterFont)
        DrawLabel(TakeField(columns), font, place, leftMargin + LeadingInt(TakeWord(offsets)));
}

int Options_SelectableBoolData::PeekNextState() const {
    constexpr int stateCount = 4;
    int next = state;
    for (int tries = 0; tries < stateCount; ++tries) {
        next = next == wanted || next == demanded || next == excluded ? 2 * next : wanted;
        if (next & cycleMask) return next;
    }
    return state;
}

Options_DynamicLoadingMenuItem::Options_DynamicLoadingMenuItem(Options_BaseGizmo& list)
    : Options_MenuItemPictureFiles(list) {
    width = 512, height = 128;
}

void Options_DynamicLoadingMenuItem::DrawAt(int left, int top) {
    if (!GetShownSurface() || !Intersect(MenuRect::At(left, top, width, height), clip)) return;
    DrawStretched(left, top);
    if (showsDefault) owner.screens->DrawTextWithFont(owner.GetFontName(1), name, left, top, false);
}
