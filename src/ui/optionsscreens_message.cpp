// A message over the whole menus while something takes time, such as "Quiting" or the saving of a replay.
#include "render/font.h"
#include "ui/drawing/drawing.h"
#include "ui/optionsscreens.h"

namespace {

// Draws the picture in the middle of the screen, at its own size in pixels.
void DrawInMiddle(OptionsSurface& picture) {
    const FlatRect area = GetMenuViewport();
    const float width = float(picture.width), height = float(picture.height);
    picture.Draw({area.x + std::floor((area.width - width) / 2),
                  area.y + std::floor((area.height - height) / 2), width, height});
}

}  // namespace

void Options_Screens::ShowMessage(std::string_view text) {
    constexpr size_t longest = 255;
    if (std::exchange(showingMessage, true)) return;
    if (Draw(false)) DrawMessage(text.substr(0, longest));
    showingMessage = false;
}

void Options_Screens::DrawMessage(std::string_view text) {
    constexpr float textMiddle = 0.52f, fadeTime = 0.1f;  // a fraction of the width; a time in s
    OptionsSurface* const picture = LoadSurface("Savingreplay0000.tga");
    const Options_BaseGizmo* const place = FindGizmo("TOOLTIP");
    MenuPen pen = GetPen();
    if (picture) {
        DrawInMiddle(*picture);
        if (Font* font = ::FindFont("2003Euro24")) pen = {font};
        const int x = ToPixel(textMiddle * float(designSize.width));
        pen.Coloured(opaqueWhite).DrawIn(text, {x, 0, x, designSize.height}, Justify::centre);
    } else if (place && GetTopLayer() && GetTopLayer()->ShowsGizmo(place)) {
        pen.Draw(text, place->left, place->top);
    } else {
        const auto [width, height] = pen.Measure(text);
        const MenuRect box =
            MenuRect::At((designSize.width - width) / 2, (designSize.height - height) / 2, width, height);
        FillRect(box, 0);
        pen.Draw(text, box.left, box.top);
    }
    Present();
    if (picture) host.FadeIn(fadeTime);
}
