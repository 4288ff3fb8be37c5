// The frame rate that Ctrl+F shows in the menus.
#include "ui/optionsscreens.h"

void Options_Screens::DrawFrameRate() const {
    if (!frameRate.shown) return;
    const HudString text = HudString::Format("%d", frameRate.value);
    const MenuSize size = MeasureTextWithFont({}, text);
    DrawTextWithFont({}, text, size.width, size.height);
}

void Options_Screens::CountFrame() {
    constexpr float window = 0.5f;  // s
    if (!frameRate.shown) return;
    ++frameRate.frames;
    if ((frameRate.seconds += frameTime) > window)
        frameRate = {.shown = true, .value = RoundToPixel(float(frameRate.frames) / frameRate.seconds)};
}
