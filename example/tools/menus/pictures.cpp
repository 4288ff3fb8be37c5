// The backdrop of all pages, and the pictures that the program asks for by their names.
#include <cmath>

#include "menus.h"

using namespace colour;

std::string PaintBackdrop(Look& look) {
    return look.Paint("backdrop", wholeScreen.width, wholeScreen.height, [](Picture& picture) {
        picture.Fill([](float u, float v) {
            constexpr Paint dusk{0.045f, 0.085f, 0.19f};
            const Paint sky =
                Mix(dusk, night * 0.75f, Smooth(0, 0.9f, std::hypot(u - 0.85f, (v - 0.1f) * 0.7f)));
            // Two broad stripes lean like those of the wordmark.
            const float across = u + 0.22f * v;
            const auto stripe = [&](float from, float to) {
                return Smooth(from, from + 0.001f, across) * Smooth(to + 0.001f, to, across);
            };
            return sky * (1 + 0.14f * (stripe(0.86f, 0.94f) + stripe(0.97f, 1.05f)));
        });
    });
}

void PaintProgramPictures(Look& look) {
    look.Paint("ToolTip_bg_01.tga", 4, 4,
               [](Picture& picture) { picture.Fill([](float, float) { return line; }); });
    constexpr int icon = 18;
    constexpr float middle = icon / 2.0f;
    look.Paint("g_check0100.bmp", icon, icon,
               [](Picture& picture) { PaintTick(picture, middle, middle, green); });
    look.Paint("g_x0100.bmp", icon, icon, [](Picture& picture) { PaintCross(picture, middle, middle, red); });
}
