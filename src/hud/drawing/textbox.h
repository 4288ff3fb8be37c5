// A rectangle with a font, which prints texts cut to its width. Main thread.
#pragma once

#include <string>
#include <string_view>

#include "hud/drawing/alignedtext.h"
#include "hud/drawing/screenpoly.h"

class TextBox : public ScreenPoly {
  public:
    static constexpr float keepScale = -1;

    // The font has to be loaded elsewhere. The other arguments are those of `CreateAtFractions`.
    [[nodiscard]] bool Setup(std::string_view fontFile, uint32_t color, std::string_view textureFile,
                             float fx, float fy, float z, float fw, float fh, int anchor,
                             std::string_view archive = {});
    void Release();

    void SetTextScale(float sx, float sy) { textScale = {sx, sy}; }
    FlatPoint GetTextScale() const { return textScale; }
    const std::string& GetFontName() const { return fontName; }

    // The place is in pixels from the corner of the box. A scale above 0 also applies to later texts.
    void Print(std::string_view text, int x, int y, uint32_t color, int anchor, float sx = keepScale,
               float sy = keepScale);
    std::string_view Clip(std::string_view text, int x, int anchor) const;  // the part that `Print` shows

    Font::Extent MeasureText(std::string_view text) const;

  private:
    std::string fontName;
    FlatPoint textScale{1, 1};
};
