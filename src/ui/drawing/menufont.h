// Text in the menus: the script's fonts, and the pen that writes with one in design units.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "hud/drawing/flat.h"
#include "hud/drawing/hudstring.h"  // `Translated`
#include "ui/location.h"
#include "ui/script/scriptfile.h"

// The numbers are those of the anchors half way down a text.
struct Justify {
    enum : int { left = 6, right = 7, centre = 8 };
};

// A copy to change at will. It translates nothing; without a font it measures 0 and draws nothing.
struct MenuPen {
    Font* font = nullptr;
    uint32_t colour = opaqueWhite;  // ARGB
    float scaleX = 1, scaleY = 1;

    MenuPen Coloured(uint32_t argb) const { return {font, argb, scaleX, scaleY}; }
    MenuPen Scaled(float x, float y) const { return {font, colour, scaleX * x, scaleY * y}; }
    MenuSize Measure(std::string_view text) const;
    std::string_view Fit(std::string_view text, int width) const;  // as much of its beginning as fits
    void Draw(std::string_view text, int x, int y) const;          // from its top left corner
    // Half way down the box. A text that is higher begins at the top, unless it is centred.
    void DrawIn(std::string_view text, const MenuRect& box, int justification = Justify::left) const;
};

struct OptionsFont {
    [[nodiscard]] bool Load();  // a file without an extension may be a ".TGA" or a ".BMP"
    void Unload() { font.reset(); }
    MenuPen GetPen() const { return {font.get(), colour, scaleX, scaleY}; }

    std::string name, file;
    OwnedFont font{};
    uint32_t colour = opaqueWhite, outlineColour = 0;  // ARGB
    float scaleX = 1, scaleY = 1;
    int pointSize = 12, weight = 400;  // of TrueType faces
    ScriptFile script = ScriptFile::ui;
};

// The scale, not above the given one, at which the text fits; a limit that is not above 0 is none.
struct FittedText {
    float scale = 1;
    float centreOffset = 0;  // the fraction of the width before a text that fits as it is
};
[[nodiscard]] FittedText FitTextScale(MenuPen pen, std::string_view text, float scale, int maxWidth,
                                      int maxHeight);
