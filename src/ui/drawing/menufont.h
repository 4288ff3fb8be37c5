// Text in the menus: the script's fonts, and the pen that writes with one in design units.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "hud/drawing/flat.h"
#include "hud/drawing/hudstring.h"  // for `Translated`
#include "ui/location.h"
#include "ui/script/scriptfile.h"

// The numbers are those of the `Anchor` values that are centred vertically.
struct Justify {
    enum : int { left = 6, right = 7, centre = 8 };
};

// A font with a colour and a scale, to be copied and changed freely. It does not translate what it writes.
// Without a font, texts measure 0 and nothing is drawn.
struct MenuPen {
    Font* font = nullptr;
    uint32_t colour = opaqueWhite;  // ARGB
    float scaleX = 1, scaleY = 1;

    MenuPen Coloured(uint32_t argb) const { return {font, argb, scaleX, scaleY}; }
    MenuPen Scaled(float x, float y) const { return {font, colour, scaleX * x, scaleY * y}; }
    MenuSize Measure(std::string_view text) const;
    // The longest beginning of the text that fits.
    std::string_view Fit(std::string_view text, int width) const;
    void Draw(std::string_view text, int x, int y) const;  // x and y are the text's top left corner
    // Writes the text in the middle of the box's height. A text that is higher than the box begins at its
    // top, unless it is centred.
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
    int pointSize = 12, weight = 400;  // for TrueType fonts
    ScriptFile script = ScriptFile::ui;
};

// The largest scale, up to the given one, at which the text fits. A limit of 0 or less does not count.
struct FittedText {
    float scale = 1;
    // If the text fits at the given scale: the space before it that centres it, as a fraction of the width.
    float centreOffset = 0;
};
[[nodiscard]] FittedText FitTextScale(MenuPen pen, std::string_view text, float scale, int maxWidth,
                                      int maxHeight);
