#include "hud/drawing/alignedtext.h"

#include <cmath>

#include "render/textures/texture.h"
#include "world/vidman.h"

namespace {

// How far a rectangle's anchor lies from its top left corner.
template <class T>
std::pair<T, T> GetAnchorOffset(int anchor, T width, T height) {
    if (anchor < Anchor::topLeft || anchor > Anchor::centre) return {};
    const auto along = [](int code, T size) { return code == 0 ? T() : code == 1 ? size : size / 2; };
    return {along(anchor % 3, width), along(anchor / 3, height)};
}

FlatPoint Rotate(float x, float y, float angle) {
    const float sine = std::sin(angle), cosine = std::cos(angle);
    return {x * cosine - y * sine, x * sine + y * cosine};
}

Font* FindNamedFont(std::string_view name) { return name.empty() ? nullptr : FindFont(name); }

bool IsScreen(const Texture* target) { return !target || target == GetScreenTarget(); }

}  // namespace

PixelPoint AnchorRect(int anchor, int x, int y, int width, int height) {
    const auto [across, down] = GetAnchorOffset(anchor, width, height);
    return {x + vidMan->uiLeft - across, y + vidMan->uiTop - down};
}

void SetBlendedDrawMode(const Font& font) { SetFontDrawMode(font.name, 0x20, 0x10, 0, 2); }
void SetCutOutDrawMode(const Font& font) { SetFontDrawMode(font.name, 0, 0x90, 0x10002, 2); }

// --- the pen --------------------------------------------------------------------------------------

Font::Extent TextPen::Measure(std::string_view text) const {
    if (!font) return {};
    const Font::Extent plain = font->GetTextExtent(text, Font::unscaledSize);
    return {ToPixel(float(plain.width) * scaleX), ToPixel(float(plain.height) * scaleY)};
}

std::string_view TextPen::Fit(std::string_view text, float width) const {
    while (!text.empty() && float(Measure(text).width) > width) text.remove_suffix(1);
    return text;
}

void TextPen::Draw(std::string_view text, int x, int y, uint32_t color, int anchor, float rotation) const {
    if (!font || text.empty() || !(scaleX > 0) || !(scaleY > 0)) return;
    if (anchor != Anchor::topLeft) {
        const Font::Extent size = Measure(text);
        const auto [across, down] = GetAnchorOffset(anchor, size.width, size.height);
        const FlatPoint offset = Rotate(float(across), float(down), rotation);
        x -= RoundToPixel(offset.x), y -= RoundToPixel(offset.y);
    }
    // A picture font counts places in its own pixels, which keeps small letters evenly spaced. The pixels of
    // an enlarged font are too coarse to hit the place.
    const bool inOwnPixels = !font->IsTrueType() && scaleX <= 1 && scaleY <= 1;
    if (inOwnPixels) x = RoundToPixel(float(x) / scaleX), y = RoundToPixel(float(y) / scaleY);

    const auto before = std::tuple(font->scaleX, font->scaleY, font->color, font->blendFlags);
    font->scaleX = scaleX, font->scaleY = scaleY;
    font->SetColor(color);
    font->DrawText(text, x, y, target ? target : GetScreenTarget(), inOwnPixels ? 0u : Font::scaledAdvance,
                   rotation);
    std::tie(font->scaleX, font->scaleY, font->color, font->blendFlags) = before;
}

void TextPen::DrawLabelValuePixels(int labelX, int valueX, int y, std::string_view label,
                                   std::string_view value, uint32_t labelColor, uint32_t valueColor) const {
    Draw(label, labelX, y, labelColor, Anchor::topRight);
    Draw(value, valueX, y, valueColor);
}

void TextPen::DrawLabelValue(float labelX, float valueX, float y, std::string_view label,
                             std::string_view value, uint32_t labelColor, uint32_t valueColor) const {
    const FlatRect area = GetArea();
    DrawLabelValuePixels(ToPixel(area.x + labelX * area.width), ToPixel(area.x + valueX * area.width),
                         ToPixel(area.y + y * area.height), label, value, labelColor, valueColor);
}

FlatRect TextPen::GetArea() const {
    return IsScreen(target) ? GetHudArea() : FlatRect{0, 0, float(target->width), float(target->height)};
}

// --- by name --------------------------------------------------------------------------------------

Font::Extent MeasureText(std::string_view fontName, std::string_view text, float scaleX, float scaleY) {
    return TextPen{FindNamedFont(fontName), scaleX, scaleY}.Measure(text);
}

void DrawTextScaled(Texture* target, uint32_t color, std::string_view fontName, std::string_view text, int x,
                    int y, int anchor, float scaleX, float scaleY) {
    const TextPen pen{FindNamedFont(fontName), scaleX, scaleY, target};
    const FlatRect area = pen.GetArea();
    pen.Draw(text, x + ToPixel(area.x), y + ToPixel(area.y), color, anchor);
}

void DrawFontText(std::string_view fontName, std::string_view text, float fx, float fy, uint32_t color,
                  int anchor, float scaleX, float scaleY, Texture* target, float rotation) {
    const FlatRect place = GetHudArea().Part({fx, fy});
    TextPen{FindNamedFont(fontName), scaleX, scaleY, target}.Draw(
        text, RoundToPixel(place.x), RoundToPixel(place.y), color, anchor, rotation);
}
