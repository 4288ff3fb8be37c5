#include "hud/editormessages.h"

#include <deque>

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
};

std::deque<ScreenMessage> messages;

}  // namespace

void AddScreenMessage(std::string_view text, int x, int y, int32_t tag, uint32_t color, float lifetime,
                      float scale) {
    constexpr size_t most = 8192;  // without the font nothing expires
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
    std::erase_if(messages, [](const ScreenMessage& one) { return one.tag == tag; });  // it would be covered
    AddScreenMessage(text, vidMan->screenWidth * 35 / 100, vidMan->screenHeight * 45 / 100, tag, 0, lifetime);
}

void DrawScreenMessages() {
    if (messages.empty() || !FindFont(debugFontName)) return;
    for (const ScreenMessage& message : messages)
        DrawDebugText(message.text, message.x, message.y, message.scale, message.color);
    const double now = vidMan->realTimeSinceRestart;  // it begins anew with a session
    std::erase_if(messages, [&](const ScreenMessage& one) { return now > one.expiry || now < one.start; });
}

void ClearScreenMessages() { messages.clear(); }

size_t CountScreenMessages() { return messages.size(); }

void DrawDebugText(std::string_view text, int x, int y, float scale, uint32_t color) {
    Font* const font = FindFont(debugFontName);
    if (!font) return;
    const TextPen pen = scale != 0 ? TextPen{font, scale, scale} : TextPen{font, font->scaleX, font->scaleY};
    pen.Draw(text, x, y, color != 0 ? color : font->color);
}
