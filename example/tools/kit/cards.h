// The pictures by which the menus show a series, a car or a track: cards with round corners, in the menus'
// colours and in the sizes of their places there.
#pragma once

#include "menus/look.h"

struct CardSize {
    int width, height;
};
namespace card {
inline constexpr CardSize large{584, 320}, medium{384, 212}, small{184, 104}, banner{384, 104},
    strip{584, 140}, map{884, 320}, flag{156, 104};
}

Picture MakeCard(CardSize size, const Paint& glow = colour::line);
void RoundCorners(Picture& picture);
void PaintPicture(Picture& target, Picture& source, const Area& place);  // scaled down to `place`
void PaintWords(Picture& picture, std::string_view text, float left, float middle, float size,
                const Paint& paint);

std::string EncodeAs(const Picture& picture,
                     std::string_view name);  // TGA, BMP, DDS or JPG, as the name says
void SaveAs(const Picture& picture, const std::string& path);
void SaveText(const std::string& text, const std::string& path);
Picture LoadPicture(const std::string& path);  // one that `Picture::Save` has written
