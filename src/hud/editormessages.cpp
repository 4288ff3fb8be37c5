#include "hud/editormessages.h"

#include <deque>

#include "devtools/devtoolbox.h"
#include "foundation/tracelog.h"
#include "hud/drawing/alignedtext.h"
#include "world/vidman.h"

namespace {

constexpr char debugFontName[] = "ARIAL";

struct ScreenMessage {
    std::string text;
    uint32_t color;
    double start, expiry;  // s of real time
    float scale;
    int x, y;
    int32_t tag;
    bool shown = false;

    // A message's time begins when it is first drawn. The frame before, in which somebody typed a name or
    // waited for a file, may have lasted longer than that time.
    void Show(double now) {
        if (!std::exchange(shown, true) && expiry > start) expiry += now - start;
        DrawDebugText(text, x, y, scale, color);
    }
};

std::deque<ScreenMessage> messages;

TextPen GetDebugPen(float scale) {
    Font* const font = FindFont(debugFontName);
    return !font        ? TextPen{}
           : scale != 0 ? TextPen{font, scale, scale}
                        : TextPen{font, font->scaleX, font->scaleY};
}

// The editor's bar would cover the text, so that stands beside the bar, or below it on a narrow screen.
PixelPoint PlaceEditorMessage(std::string_view text) {
    constexpr int margin = 8;
    const int width = vidMan->screenWidth, height = vidMan->screenHeight;
    const Font::Extent size = GetDebugPen(0).Measure(text);
    const int x = width * 35 / 100, y = height * 45 / 100, lastX = std::max(width - size.width, 0);
    const platform::ToolBar* const bar = platform::FindToolBar(DevToolBox::barName);
    const platform::Rect area = bar ? bar->GetRect() : platform::Rect();
    if (area.left >= x || area.bottom <= y) return {std::min(x, lastX), y};
    const int beside = std::max(x, area.right + margin), below = area.bottom + margin;
    if (beside <= lastX || below + size.height > height) return {beside, y};
    return {std::min(margin, lastX), below};
}

}  // namespace

void AddScreenMessage(std::string_view text, int x, int y, int32_t tag, uint32_t color, float lifetime,
                      float scale) {
    constexpr size_t most = 8192;  // a limit, since without the font no message expires
    constexpr float smallestScale = 0.05f;
    if (messages.size() == most) messages.pop_front();
    const double now = vidMan->realTimeSinceRestart;
    messages.push_back(
        {std::string(text), color, now, now + lifetime, scale > smallestScale ? scale : 0, x, y, tag});
}

void ShowEditorMessage(std::string_view text) {
    constexpr int32_t tag = 1;
    constexpr float lifetime = 2;  // s
    TRACE(2, "Editor message: %s", std::string(text).c_str());
    // The new message would lie on the old one, so that is taken away.
    std::erase_if(messages, [](const ScreenMessage& one) { return one.tag == tag; });
    const auto [x, y] = PlaceEditorMessage(text);
    AddScreenMessage(text, x, y, tag, 0, lifetime);
}

void DrawScreenMessages() {
    if (messages.empty() || !FindFont(debugFontName)) return;
    const double now = vidMan->realTimeSinceRestart;  // begins anew with each session
    for (ScreenMessage& message : messages) message.Show(now);
    std::erase_if(messages, [&](const ScreenMessage& one) { return now > one.expiry || now < one.start; });
}

void ClearScreenMessages() { messages.clear(); }

size_t CountScreenMessages() { return messages.size(); }

void DrawDebugText(std::string_view text, int x, int y, float scale, uint32_t color) {
    const TextPen pen = GetDebugPen(scale);
    if (pen.font) pen.Draw(text, x, y, color != 0 ? color : pen.font->color);
}
