// Text at a place: measured, anchored and drawn. Measuring and drawing leave a font as it was, and without
// the font nothing is drawn. Main thread.
#pragma once

#include <cstdint>
#include <string_view>

#include "hud/drawing/flat.h"
#include "render/font.h"

// Which point of a rectangle lies at the given place. Other numbers count as the top left.
struct Anchor {
    enum : int {
        topLeft,
        topRight,
        topCentre,
        bottomLeft,
        bottomRight,
        bottomCentre,
        middleLeft,
        middleRight,
        centre
    };
};

// The top left corner, in pixels of the screen, of a rectangle that is anchored at a pixel of the UI area.
[[nodiscard]] PixelPoint AnchorRect(int anchor, int x, int y, int width, int height);

// The glyphs of a picture font are blended with what is behind them, or cut out along the picture's alpha.
void SetBlendedDrawMode(const Font& font);
void SetCutOutDrawMode(const Font& font);

// A font at a size, for a target. Places are the target's own pixels.
struct TextPen {
    Font* font = nullptr;
    float scaleX = 1, scaleY = 1;
    Texture* target = nullptr;  // null: the screen

    Font::Extent Measure(std::string_view text) const;
    std::string_view Fit(std::string_view text, float width) const;  // cuts off the end that does not fit
    void Draw(std::string_view text, int x, int y, uint32_t color, int anchor = Anchor::topLeft,
              float rotation = 0) const;
    // The label ends at `labelX`, the value begins at `valueX`.
    void DrawLabelValuePixels(int labelX, int valueX, int y, std::string_view label, std::string_view value,
                              uint32_t labelColor, uint32_t valueColor) const;
    // As `DrawLabelValuePixels`, with places in fractions of `GetArea`.
    void DrawLabelValue(float labelX, float valueX, float y, std::string_view label, std::string_view value,
                        uint32_t labelColor, uint32_t valueColor) const;
    FlatRect GetArea() const;  // the whole target; on the screen, the HUD area
};

// --- by the name of a font; without a target onto the screen ---------------------------------------
[[nodiscard]] Font::Extent MeasureText(std::string_view fontName, std::string_view text, float scaleX,
                                       float scaleY);
// The place is in pixels of the target, or of the UI area.
void DrawTextScaled(Texture* target, uint32_t color, std::string_view fontName, std::string_view text, int x,
                    int y, int anchor, float scaleX, float scaleY);
// The place is in fractions of the UI area.
void DrawFontText(std::string_view fontName, std::string_view text, float fx, float fy, uint32_t color,
                  int anchor, float scaleX, float scaleY, Texture* target = nullptr, float rotation = 0);
