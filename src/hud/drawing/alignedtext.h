// Text at a place: measured, anchored and drawn. Nothing here leaves a font changed, and without the font
// nothing is drawn. Main thread.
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

// The top left corner of a rectangle that is anchored at a place of the UI area, on the screen: in pixels, or
// all in fractions of that area. The rotation is in radians.
[[nodiscard]] PixelPoint AnchorRect(int anchor, int x, int y, int width, int height);

// How a picture font's glyphs meet what is behind them: softly, or cut out along the picture's alpha.
void SetBlendedDrawMode(const Font& font);
void SetCutOutDrawMode(const Font& font);

// A font at a size, for a target. Places are the target's own pixels.
struct TextPen {
    Font* font = nullptr;
    float scaleX = 1, scaleY = 1;
    Texture* target = nullptr;  // none: the screen

    Font::Extent Measure(std::string_view text) const;
    std::string_view Fit(std::string_view text, float width) const;  // as much of its beginning as fits
    void Draw(std::string_view text, int x, int y, uint32_t color, int anchor = Anchor::topLeft,
              float rotation = 0) const;
    // The label ends at its x, the value begins at its own.
    void DrawLabelValuePixels(int labelX, int valueX, int y, std::string_view label, std::string_view value,
                              uint32_t labelColor, uint32_t valueColor) const;
    // The same at fractions of the target, or on the screen of the HUD area.
    void DrawLabelValue(float labelX, float valueX, float y, std::string_view label, std::string_view value,
                        uint32_t labelColor, uint32_t valueColor) const;
    FlatRect GetArea() const;  // that fractions are of
};

// --- by the name of a font; without a target onto the screen ---------------------------------------
[[nodiscard]] Font::Extent MeasureText(std::string_view fontName, std::string_view text, float scaleX,
                                       float scaleY);
// At pixels of the target, or of the UI area.
void DrawTextScaled(Texture* target, uint32_t color, std::string_view fontName, std::string_view text, int x,
                    int y, int anchor, float scaleX, float scaleY);
// At fractions of the UI area.
void DrawFontText(std::string_view fontName, std::string_view text, float fx, float fy, uint32_t color,
                  int anchor, float scaleX, float scaleY, Texture* target = nullptr, float rotation = 0);
