/*
 * Adds a font and a text scale to a screen rectangle and prints single texts inside it. Printing
 * stores a new scale first, because the clipping that follows measures with it, and then draws
 * what is left at an offset from the box's corner.
 */
#include "hud/drawing/textbox.h"

#include "foundation/text.h"
#include "world/vidman.h"

bool TextBox::Setup(std::string_view fontFile, uint32_t color, std::string_view textureFile, float fx,
                    float fy, float z, float fw, float fh, int anchor, std::string_view archive) {
    fontName = StripExtension(fontFile);
    return CreateAtFractions(archive, textureFile, color, fx, fy, z, fw, fh, anchor);
}

void TextBox::Release() {
    ScreenPoly::Release();
    fontName.clear();
    textScale = {1, 1};
}

Font::Extent TextBox::MeasureText(std::string_view text) const {
    return ::MeasureText(fontName, text, textScale.x, textScale.y);
}

// Cuts by estimate and measures again until the text fits. With 45 pixels too many and an average
// width of 10, four characters go in the first round. A text that starts left of the box loses its
// beginning, otherwise its end.
std::string_view TextBox::Clip(std::string_view text, int x, int anchor) const {
    constexpr size_t longest = 127;
    constexpr int most = 1000;
    text = text.substr(0, longest);
    for (;;) {
        const int width = MeasureText(text).width;
        if (width == 0) return {};
        const int left = AnchorRect(anchor, x, 0, width, 0).x - vidMan->uiLeft;
        const int overhang = left < 0 ? -left : left + width - GetSize().x;
        if (overhang <= 0) return text;
        const int averageWidth = std::clamp(MeasureText("AbCd").width / 4, 1, most);
        // At least one character goes in each round, so the loop ends.
        const size_t dropped = size_t(std::clamp(overhang / averageWidth, 1, most));
        if (dropped >= text.size()) return {};
        left < 0 ? text.remove_prefix(dropped) : text.remove_suffix(dropped);
    }
}

void TextBox::Print(std::string_view text, int x, int y, uint32_t color, int anchor, float sx, float sy) {
    if (sx > 0) textScale.x = sx;
    if (sy > 0) textScale.y = sy;
    const PixelPoint from = GetPosition();
    DrawTextScaled(nullptr, color, fontName, Clip(text, x, anchor), from.x - vidMan->uiLeft + x,
                   from.y - vidMan->uiTop + y, anchor, textScale.x, textScale.y);
}
