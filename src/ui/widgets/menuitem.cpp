#include "ui/widgets/menuitem.h"

#include <algorithm>
#include <cstdlib>

#include "ui/drawing/drawing.h"
#include "ui/optionsscreens.h"

bool Options_BaseMenuItem::Contains(int pointX, int pointY) const {
    return MenuRect::At(x, y, width, height).Holds({pointX, pointY});
}

std::optional<MenuRect> Intersect(const MenuRect& a, const MenuRect& b) {
    const MenuRect common{std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
                          std::min(a.bottom, b.bottom)};
    if (common.left >= common.right || common.top >= common.bottom) return std::nullopt;
    return common;
}

void DrawCropped(OptionsSurface* surface, int left, int top, const MenuRect& clip) {
    if (!surface) return;
    if (const auto part = Intersect(MenuRect::At(left, top, surface->width, surface->height), clip))
        DrawSurfaceRegion(
            surface, MenuRect::At(part->left - left, part->top - top, part->Width(), part->Height()), *part);
}

// --- a picture ------------------------------------------------------------------------------------

int Options_MenuItemSurface::GetWidth() const { return surface ? surface->width : width; }
int Options_MenuItemSurface::GetHeight() const { return surface ? surface->height : height; }

void Options_MenuItemSurface::SetSurface(OptionsSurface* picture) {
    surface = picture;
    if (picture) width = picture->width, height = picture->height;
}

// The part of the item that lies inside the clip is filled with the whole picture, squeezed.
void Options_MenuItemSurface::DrawAt(int left, int top) {
    if (!surface) return;
    if (const auto part = Intersect(MenuRect::At(left, top, surface->width, surface->height), clip))
        owner.DrawSprite(surface, part->left, part->top, part->Width(), part->Height());
}

// --- a picture with a text ------------------------------------------------------------------------

void Options_MenuItemText::SetTextAndFont(std::string_view newText, std::string_view font) {
    text = newText, fontName = font;
    if ((width != 0 && height != 0) || !owner.screens) return;
    const MenuSize size = owner.screens->MeasureTextWithFont(fontName, text);
    width = size.width, height = size.height;
}

void Options_MenuItemText::DrawAt(int left, int top) {
    constexpr int inset = 10;
    const MenuRect place = MenuRect::At(left, top, width, height);
    if (!Intersect(place, clip)) return;
    Options_MenuItemSurface::DrawAt(left, top);
    DrawLabel(text, fontName, place, inset);
}

void Options_MenuItemText::DrawLabel(std::string_view label, std::string_view font, const MenuRect& place,
                                     int inset) const {
    constexpr size_t longest = 511;
    const MenuPen pen = WithColour(owner.screens->GetPen(font), colour);
    label = Translated(label).substr(0, longest);
    const MenuSize size = pen.Measure(label);
    const int spare = std::abs(place.Width() - size.width);
    const int indent = alignment == Justify::centre ? spare / 2 : alignment == Justify::right ? spare : inset;
    const int end = std::min(place.right, clip.right);
    pen.Draw(pen.Fit(label, end - place.left - indent), place.left + indent,
             place.top + std::max((place.Height() - size.height) / 2, 0));
}

// --- a widget -------------------------------------------------------------------------------------

void Options_MenuItemGizmo::SetGizmo(Options_BaseGizmo& widget) {
    gizmo = &widget;
    width = widget.Width() > 0 ? widget.Width() + 1 : 0;
    height = widget.Height() > 0 ? widget.Height() + 1 : 0;
}

void Options_MenuItemGizmo::DrawAt(int left, int top) {
    if (gizmo) gizmo->MoveTo({left, top});
}

void Options_MenuItemGizmo::SetShown(bool on) {
    shown = on;
    if (!gizmo) return;
    gizmo->SetVisible(on);
    gizmo->SetDisabled(!on);
}
