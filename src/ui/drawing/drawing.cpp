#include "ui/drawing/drawing.h"

#include "render/engine.h"
#include "render/textures/texture.h"
#include "ui/drawing/surface.h"

namespace {

std::optional<FlatRect> viewport;

FlatRect ToFlat(const MenuRect& rect) {
    return {float(rect.left), float(rect.top), float(rect.Width()), float(rect.Height())};
}

bool IsEmpty(const MenuRect& rect) { return rect.Width() <= 0 || rect.Height() <= 0; }

}  // namespace

FlatRect GetMenuViewport() {
    return viewport.value_or(FlatRect{0, 0, float(designSize.width), float(designSize.height)});
}

void SetMenuViewport(const std::optional<FlatRect>& pixels) { viewport = pixels; }

Texture* GetMenuTarget() {
    return renderDevice && !(renderDevice->flags & nullDevice) ? GetScreenTarget() : nullptr;
}

PixelPoint ToPixels(MenuPoint point) {
    const FlatRect area = GetMenuViewport();
    return {RoundToPixel(area.x + float(point.x) * area.width / float(designSize.width)),
            RoundToPixel(area.y + float(point.y) * area.height / float(designSize.height))};
}

// Each corner is converted by itself, so that rectangles that touch leave no gap on the screen.
FlatRect ToPixels(const MenuRect& rect) {
    const PixelPoint from = ToPixels(MenuPoint{rect.left, rect.top});
    const PixelPoint to = ToPixels(MenuPoint{rect.right, rect.bottom});
    return ToFlat({from.x, from.y, to.x, to.y});
}

FlatRect ToPolygonEdges(const FlatRect& pixels) {
    return {pixels.x - 0.5f, pixels.y - 0.5f, pixels.width, pixels.height};
}

void FillPixels(const FlatRect& pixels, uint32_t colour) {
    const Texture::Rect rect{ToPixel(pixels.x), ToPixel(pixels.y), ToPixel(pixels.width),
                             ToPixel(pixels.height)};
    if (Texture* target = GetMenuTarget(); target && rect.width > 0 && rect.height > 0)
        target->FillRect(rect, colour | fullAlpha);
}

void FillRect(const MenuRect& rect, uint32_t colour) { FillPixels(ToPixels(rect), colour); }

void FillScreen(uint32_t colour) {
    if (Texture* target = GetMenuTarget()) target->FillRect({}, colour | fullAlpha);
}

void BlendRect(const MenuRect& rect, uint32_t argb) {
    if (GetMenuTarget() && !IsEmpty(rect))
        DrawFlat(CreateQuad(nullptr, ToPolygonEdges(ToPixels(rect)), wholeRect, argb));
}

void DrawLine(MenuPoint from, MenuPoint to, uint32_t colour) {
    const PixelPoint a = ToPixels(from), b = ToPixels(to);
    const ScreenLine line{{float(a.x), float(a.y), 0}, {float(b.x), float(b.y), 0}};
    if (Texture* target = GetMenuTarget()) DrawScreenRects(*target, {&line, 1}, colour | fullAlpha);
}

void DrawOutline(const MenuRect& rect, uint32_t colour) {
    const MenuPoint corners[] = {
        {rect.left, rect.top}, {rect.right, rect.top}, {rect.right, rect.bottom}, {rect.left, rect.bottom}};
    for (size_t i = 0; i < 4; ++i) DrawLine(corners[i], corners[(i + 1) % 4], colour);
}

void DrawSurface(OptionsSurface* surface, const MenuRect& place, uint32_t tint) {
    if (surface && !IsEmpty(place)) surface->Draw(ToPixels(place), {}, tint);
}

void DrawSurfaceRegion(OptionsSurface* surface, const MenuRect& source, const MenuRect& place) {
    if (surface && !IsEmpty(place)) surface->Draw(ToPixels(place), ToFlat(source));
}

void BlitToScreenBuffer(Texture* picture, const MenuRect& source, const MenuRect& place) {
    if (!picture || !GetMenuTarget() || IsEmpty(place)) return;
    DrawFlat(CreateQuad(picture, ToPolygonEdges(ToPixels(place)),
                        ToTextureCoordinates(ToFlat(source), picture), opaqueWhite));
}
