#include "ui/drawing/menufont.h"

#include <algorithm>

#include "hud/drawing/alignedtext.h"
#include "render/renderdevice.h"
#include "ui/drawing/drawing.h"

MenuSize MenuPen::Measure(std::string_view text) const {
    const Font::Extent extent = TextPen{font, scaleX, scaleY}.Measure(text);
    return {extent.width, extent.height};
}

std::string_view MenuPen::Fit(std::string_view text, int width) const {
    return TextPen{font, scaleX, scaleY}.Fit(text, float(width));
}

void MenuPen::Draw(std::string_view text, int x, int y) const {
    Texture* const target = GetMenuTarget();
    if (!target) return;
    const FlatRect area = GetMenuViewport();
    const PixelPoint place = ToPixels(MenuPoint{x, y});
    const TextPen pen{font, scaleX * area.width / float(designSize.width),
                      scaleY * area.height / float(designSize.height), target};
    pen.Draw(text, place.x, place.y, colour);
}

void MenuPen::DrawIn(std::string_view text, const MenuRect& box, int justification) const {
    const auto [width, height] = Measure(text);
    const int middle = box.top + box.Height() / 2 - height / 2;
    if (justification == Justify::centre) return Draw(text, box.left + box.Width() / 2 - width / 2, middle);
    Draw(text, justification == Justify::right ? box.right - width : box.left,
         box.Height() > height ? middle : box.top);
}

bool OptionsFont::Load() {
    Unload();
    if (file.empty() || !renderDevice) return false;
    const auto load = [&](const std::string& candidate) {
        font.reset(LoadFont(candidate, name, pointSize, weight, colour, outlineColour,
                            Font::deviceDrawn | Font::outline));
        return font != nullptr;
    };
    const bool bare = file.find('.') == std::string::npos;
    if (!(bare && (load(file + ".TGA") || load(file + ".BMP"))) && !load(file)) return false;
    if (!font->IsTrueType()) SetBlendedDrawMode(*font);
    font->scaleX = scaleX, font->scaleY = scaleY;
    return true;
}

FittedText FitTextScale(MenuPen pen, std::string_view text, float scale, int maxWidth, int maxHeight) {
    if (!pen.font) return {scale};
    pen.scaleX = pen.scaleY = scale;
    const MenuSize size = pen.Measure(text);
    const float width = float(std::max(size.width, 1)), height = float(std::max(size.height, 1));
    const auto shrinking = [](float extent, int limit) { return limit > 0 ? float(limit) / extent : 1; };
    const float factor = std::min(shrinking(width, maxWidth), shrinking(height, maxHeight));
    if (factor < 1) return {scale * factor};
    return {scale, (1 - width / float(std::max(maxWidth, 1))) / 2};
}
