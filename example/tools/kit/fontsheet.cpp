#include "kit/fontsheet.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "foundation/bytestream.h"

namespace {

constexpr int oversampling = 4;

void LayOver(Picture& picture, int x, int y, const Paint& paint, float cover) {
    const float alpha = paint.a * std::clamp(cover, 0.0f, 1.0f);
    if (alpha <= 0 || x < 0 || y < 0 || x >= picture.Width() || y >= picture.Height()) return;
    Paint& pixel = picture.At(x, y);
    const float together = alpha + pixel.a * (1 - alpha);
    pixel = Mix(pixel, paint, alpha / together);
    pixel.a = together;
}

}  // namespace

Picture MakeClearPicture(int width, int height) {
    Picture picture(width, height);
    picture.Fill([](float, float) { return Paint{1, 1, 1, 0}; });
    return picture;
}

void SpreadColours(Picture& picture) {
    Picture before = picture;
    const int width = picture.Width(), height = picture.Height();
    for (int i = 0; i < width * height; ++i) {
        Paint& pixel = picture.At(i % width, i / width);
        if (pixel.a > 0) continue;
        for (int n = 0; n < 9; ++n) {
            const int x = i % width + n % 3 - 1, y = i / width + n / 3 - 1;
            if (x < 0 || y < 0 || x >= width || y >= height || before.At(x, y).a == 0) continue;
            pixel = before.At(x, y), pixel.a = 0;
            break;
        }
    }
}

void PaintBox(Picture& picture, const Area& area, float radius, const Paint& paint) {
    for (int y = int(area.y); float(y) < area.y + area.height; ++y) {
        for (int x = int(area.x); float(x) < area.x + area.width; ++x) {
            const float dx = std::fabs(float(x) + 0.5f - area.x - area.width / 2) - area.width / 2 + radius;
            const float dy = std::fabs(float(y) + 0.5f - area.y - area.height / 2) - area.height / 2 + radius;
            const float outside = dx > 0 && dy > 0 ? std::hypot(dx, dy) : std::max(dx, dy);
            LayOver(picture, x, y, paint, 0.5f + radius - outside);
        }
    }
}

void PaintDisc(Picture& picture, float x, float y, float radius, const Paint& paint) {
    PaintBox(picture, {x - radius, y - radius, 2 * radius, 2 * radius}, radius, paint);
}

void PaintStroke(Picture& picture, const std::vector<Spot>& spots, float width, const Paint& paint) {
    const auto [left, right] = std::ranges::minmax(spots, {}, &Spot::x);
    const auto [top, bottom] = std::ranges::minmax(spots, {}, &Spot::y);
    for (int y = int(top.y - width); float(y) < bottom.y + width; ++y) {
        for (int x = int(left.x - width); float(x) < right.x + width; ++x) {
            float nearest = width;
            for (size_t i = 1; i < spots.size(); ++i) {
                const float dx = spots[i].x - spots[i - 1].x, dy = spots[i].y - spots[i - 1].y;
                const float px = float(x) + 0.5f - spots[i - 1].x, py = float(y) + 0.5f - spots[i - 1].y;
                const float along = std::clamp((px * dx + py * dy) / (dx * dx + dy * dy), 0.0f, 1.0f);
                nearest = std::min(nearest, std::hypot(px - along * dx, py - along * dy));
            }
            LayOver(picture, x, y, paint, 0.5f + width / 2 - nearest);
        }
    }
}

Lettering::Lettering(float size, float narrowing, float softness, bool bold)
    : face(platform::TextFace::Open("DejaVuSans", {},
                                    {.height = -int(size * oversampling), .weight = bold ? 700 : 400})),
      across(narrowing / oversampling),
      down(1.0f / oversampling),
      blur(softness) {
    if (!face) throw std::runtime_error("there is no font to letter with");
}

float Lettering::GetLineHeight() const { return float(face->GetLineHeight()) * down; }

float Lettering::GetWidth(char32_t character) const {
    return float(face->LoadGlyph(character).advance) * across;
}

float Lettering::GetWidth(std::string_view text) const {
    float width = 0;
    for (const char character : text) width += GetWidth(char32_t(uint8_t(character)));
    return width;
}

void Lettering::Paint(Picture& picture, char32_t character, float left, float top,
                      const ::Paint& paint) const {
    const platform::TextFace::Glyph glyph = face->LoadGlyph(character);
    left += float(glyph.left) * across, top += float(glyph.top) * down;
    const float halfWidth = 0.5f / across, halfHeight = 0.5f * blur / down;
    // The mean of the face's pixels that lie under one pixel of the picture.
    const auto sample = [&](float middleX, float middleY) {
        float sum = 0, count = 0;
        for (auto y = std::lround(middleY - halfHeight); y < std::lround(middleY + halfHeight); ++y)
            for (auto x = std::lround(middleX - halfWidth); x < std::lround(middleX + halfWidth);
                 ++x, ++count)
                if (x >= 0 && y >= 0 && x < glyph.width && y < glyph.height)
                    sum += glyph.coverage[size_t(y * glyph.width + x)];
        return sum / (255 * count);
    };
    for (int y = int(top - blur); float(y) < top + float(glyph.height) * down + blur; ++y)
        for (int x = int(left); float(x) < left + float(glyph.width) * across; ++x)
            LayOver(picture, x, y, paint,
                    sample((float(x) + 0.5f - left) / across, (float(y) + 0.5f - top) / down));
}

void Lettering::PaintCentred(Picture& picture, std::string_view text, float x, float y,
                             const ::Paint& paint) const {
    x -= GetWidth(text) / 2;
    for (const char character : text) {
        Paint(picture, char32_t(character), x, y - GetLineHeight() * 0.485f, paint);
        x += GetWidth(char32_t(character));
    }
}

// Grid lines run above and to the left of each cell, and a tick in its first row ends the character.
Picture MakeFontSheet(int cellWidth, int cellHeight, int lastCharacter,
                      const std::function<int(Picture&, int, const Area&)>& painter) {
    constexpr int columns = 16, firstCharacter = 32, keyRows = 3;
    // Whoever loads the sheet makes these three colours transparent.
    constexpr Paint grid{1, 0, 1}, background{0, 1, 1}, tick{0, 1, 0};
    const int rows = (lastCharacter - firstCharacter) / columns + 1;
    Picture sheet = MakeClearPicture(columns * cellWidth, rows * cellHeight + keyRows);
    for (int i = 0; i < rows * columns; ++i) {
        const int left = i % columns * cellWidth, top = i / columns * cellHeight;
        Picture cell = MakeClearPicture(cellWidth, cellHeight);
        const int width =
            painter(cell, firstCharacter + i, {2, 2, float(cellWidth - 4), float(cellHeight - 4)});
        for (int y = 2; y < cellHeight - 1; ++y)
            for (int x = 2; x < cellWidth - 1; ++x) sheet.At(left + x, top + y) = cell.At(x, y);
        for (int x = 0; x < cellWidth; ++x) sheet.At(left + x, top) = grid;
        for (int y = 0; y < cellHeight; ++y) sheet.At(left, top + y) = grid;
        sheet.At(left + 1 + std::min(width, cellWidth - 2), top + 1) = tick;
    }
    for (int fromRight = 1; const Paint& key : {grid, background, tick})
        sheet.At(sheet.Width() - fromRight++, sheet.Height() - 2) = key;
    return sheet;
}

Picture MakeTextFont(const Lettering& letters, int lastCharacter, bool blankAsDigit) {
    return MakeFontSheet(int(letters.GetWidth('W')) + 6, int(letters.GetLineHeight()) + 4, lastCharacter,
                         [&](Picture& picture, int character, const Area& cell) {
                             const bool control = character >= 127 && character < 160;
                             if (control) return 0;
                             letters.Paint(picture, char32_t(character), cell.x, cell.y, {1, 1, 1});
                             const int wideAs = character == ' ' && blankAsDigit ? '0' : character;
                             return int(letters.GetWidth(char32_t(wideAs)) + 0.75f);
                         });
}

std::string EncodeBmp(Picture picture) {
    constexpr uint32_t fileHeader = 14, infoHeader = 108, withMasks = 3;
    const uint32_t width = uint32_t(picture.Width()), height = uint32_t(picture.Height());
    ByteWriter file;
    file.Put(uint8_t('B'), uint8_t('M'), fileHeader + infoHeader + 4 * width * height, 0u,
             fileHeader + infoHeader);
    file.Put(infoHeader, width, height, uint16_t(1), uint16_t(32), withMasks);
    file.PutZeroes(20);
    file.Put(0x00FF0000u, 0x0000FF00u, 0x000000FFu, 0xFF000000u);
    file.PutZeroes(52);
    for (int y = picture.Height() - 1; y >= 0; --y) {
        for (int x = 0; x < picture.Width(); ++x) {
            const Paint& pixel = picture.At(x, y);
            for (const float part : {pixel.b, pixel.g, pixel.r, pixel.a})
                file.Put(uint8_t(std::clamp(part, 0.0f, 1.0f) * 255 + 0.5f));
        }
    }
    return file.bytes;
}
