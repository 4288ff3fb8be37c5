// Picture fonts as the program reads them, a grid of characters from the blank on, and the painting of shapes
// and letters with soft edges that they and the displays' textures are made with. Places are in pixels.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "kit/picture.h"
#include "platform/textface.h"

struct Area {
    float x = 0, y = 0, width = 0, height = 0;
};

// White where nothing is painted, so that edges do not darken when the picture is scaled.
Picture MakeClearPicture(int width, int height);
// Gives transparent pixels the colour of what they touch, since edges take it on when the picture is scaled.
void SpreadColours(Picture& picture);
void PaintBox(Picture& picture, const Area& area, float radius, const Paint& paint);  // with round corners
void PaintDisc(Picture& picture, float x, float y, float radius, const Paint& paint);
struct Spot {
    float x = 0, y = 0;
};
// Straight from spot to spot, with round ends.
void PaintStroke(Picture& picture, const std::vector<Spot>& spots, float width, const Paint& paint);

class Lettering {
  public:
    // `size` is the height of the letters' em. `narrowing` below 1 is for screens that stretch the letters,
    // `blur` above 1 for screens that shrink them.
    Lettering(float size, float narrowing, float blur = 1, bool bold = true);

    float GetLineHeight() const;
    float GetWidth(char32_t character) const;
    float GetWidth(std::string_view text) const;
    void Paint(Picture& picture, char32_t character, float left, float top, const ::Paint& paint) const;
    void PaintCentred(Picture& picture, std::string_view text, float x, float y, const ::Paint& paint) const;

  private:
    std::unique_ptr<platform::TextFace> face;
    // How many pixels of the picture one of the face's pixels is wide and high, and the factor of the blur.
    float across, down, blur;
};

// The painter gets a character and its cell, and gives its width.
Picture MakeFontSheet(int cellWidth, int cellHeight, int lastCharacter,
                      const std::function<int(Picture&, int character, const Area& cell)>& painter);
Picture MakeTextFont(const Lettering& letters, int lastCharacter = 255, bool blankAsDigit = false);

std::string EncodeBmp(Picture picture);  // keeps the picture's alpha
