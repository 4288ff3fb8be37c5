#include "world/frameratedisplay.h"

#include "foundation/text.h"
#include "render/font.h"
#include "render/renderdevice.h"
#include "world/vidman.h"

namespace {
// Positions and the font's size are given for a screen of this size.
constexpr float layoutWidth = 1024, layoutHeight = 768;
}  // namespace

void FrameRateDisplay::Create() {
    constexpr int height = 12, weight = 800;
    constexpr uint32_t white = 0xFFFFFFFF, black = 0xFF000000;
    Release();
    mode = average;
    timer.Rewind();
    text = "- - ";
    x = vidMan->uiLeft + 2, y = vidMan->uiTop + 2;
    font =
        LoadFont("ARIAL.TTF", "ARIAL", height, weight, white, black, Font::deviceDrawn | Font::outline | 0x8);
    if (!font) return;
    font->scaleX = float(vidMan->uiWidth) / layoutWidth;
    font->scaleY = float(vidMan->uiHeight) / layoutHeight;
}

void FrameRateDisplay::Release() {
    if (font) ReleaseFont(font);
    *this = {};
}

void FrameRateDisplay::SetMode(int32_t newMode) {
    if (!font) return;
    mode = newMode;
    timer.Rewind();
    lastInstant = 0;
    minimum = float(1 << 30), maximum = 0;
    frames = 0;
    const float place = mode == average ? 800 : 900;
    if (mode != off) x = vidMan->uiLeft + int32_t(float(vidMan->uiWidth) / layoutWidth * place);
    if (mode == average) text = "Avg: -- Min: -- Max: --";
    if (mode == off) font->ReleaseDeviceObjects();
}

void FrameRateDisplay::Draw() {
    if (!font) return;
    UpdateText();
    if (mode != off) font->DrawText(text, x, y, renderDevice->GetActiveColorTarget(), Font::scaledAdvance);
}

void FrameRateDisplay::UpdateText() {
    if (mode == instant && frames >= 2) {
        const double now = timer.GetTime(), elapsed = now - lastInstant;
        if (elapsed > 0) text = FormatText("Ins: %3.2f", frames / elapsed);
        lastInstant = now;
        frames = 0;
    }
    if (mode == overall && vidMan->realTimeSinceRestart > 0)
        text = FormatText("Ovr: %d", int(vidMan->framesSinceRestart / vidMan->realTimeSinceRestart));
    if ((mode == average || mode == off) && timer.GetTime() >= 1) EndSecond();
}

void FrameRateDisplay::EndSecond() {
    const auto rate = float(frames / timer.GetTime());
    minimum = std::min(minimum, rate), maximum = std::max(maximum, rate);
    if (mode == average)
        text = FormatText("Avg: %.1f Min: %d Max: %d", double(rate), int(minimum), int(maximum));
    timer.Rewind();
    frames = 0;
}
