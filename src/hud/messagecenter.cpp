// The box in which the program tells the driver what happens.
#include "hud/messagecenter.h"

#include <ranges>

#include "foundation/text.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/events/programevents.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "hud/layout/hudlayout.h"
#include "hud/onscreen.h"
#include "world/vidman.h"

namespace {

using P = HudParam;

constexpr int usualLines = 4;

uint32_t Dim(uint32_t colour) {
    uint32_t dimmed = colour & fullAlpha;
    for (const int shift : {0, 8, 16}) dimmed |= (colour >> shift & 0xFF) * 11 / 16 << shift;
    return dimmed;
}

int GetLineHeight() {  // pixels
    return std::max(ToPixel(GetHudParameter(P::MSG_LINE_SIZE_Y) * GetHudArea().height), 1);
}

int GetBoxRows() {
    constexpr float usedHeight = 0.92f;
    const float height = GetHudParameter(P::MSGCTR_SCREENYSIZE) * GetHudArea().height;
    return std::max(ToPixel(height * usedHeight / float(GetLineHeight())), 0);
}

}  // namespace

// --- both boxes -----------------------------------------------------------------------------------

void MessageFontBox::Init(float lines, int screenParameter, int textureParameter, uint32_t backdropColor) {
    // This rectangle is never drawn. Only the texts need it, so a failure costs no more than them.
    (void)Setup(hudLayout.GetMessageFontName(), 0x80FFFFFF, {}, 0.5f, 0, 1, 1,
                lines * GetHudParameter(P::MSG_LINE_SIZE_Y), Anchor::topCentre);
    const FlatRect area = GetHudArea();
    const float scale = GetHudParameter(P::TVOP_MCfontScale);
    SetTextScale(scale * area.width / 1024, scale * area.height / 960);
    for (size_t code = 0; code < glyphWidths.size(); ++code) {
        const char character = char(code);
        glyphWidths[code] = ::MeasureText(GetFontName(), {&character, 1}, 1, 1).width;
    }

    background.reset();
    backgroundTexture = LoadHudTexture();
    if (Texture* const texture = backgroundTexture.get())
        background =
            CreateQuad(texture, area.Part(hudLayout.GetRect(screenParameter)),
                       ToTextureCoordinates(hudLayout.GetRect(textureParameter), texture), backdropColor);
}

void MessageFontBox::Release() {
    background.reset();
    backgroundTexture.reset();
    TextBox::Release();
}

int MessageFontBox::MessageCenterCharWidth(char character) const {
    return RoundToPixel(GetWidth({&character, 1}));
}

float MessageFontBox::GetWidth(std::string_view text) const {
    float width = 0;
    for (const char character : text) width += float(glyphWidths[uint8_t(character)]);
    return width * GetTextScale().x;
}

PixelPoint MessageFontBox::GetTextStart(int box) {
    return HudBoxToPixels(hudLayout.GetRect(box), {GetHudParameter(box + 4), GetHudParameter(box + 5)});
}

// --- messages -------------------------------------------------------------------------------------

uint32_t MessageColourForLevel(int32_t level) {
    return level == 1 ? 0xFFFF0000 : level == 2 ? 0xFFFFFF00 : opaqueWhite;
}

void MessageCenterTextBox::Init() {
    MessageFontBox::Init(usualLines, P::MSGCTR_SCREENXPOS, P::MSGCTR_TEXXPOS, 0xC0202020);
}

// A word that goes onto a new line takes the blank before it along, but its width is measured with the blank
// behind it.
std::vector<std::string_view> MessageCenterTextBox::Wrap(std::string_view text, int limit) const {
    std::vector<std::string_view> wrapped;
    size_t lineStart = 0;
    int64_t lineWidth = 0;
    const auto breakAt = [&](size_t at) {
        wrapped.push_back(text.substr(lineStart, at - lineStart));
        lineStart = at, lineWidth = 0;
    };
    const auto append = [&](size_t at, int64_t width) {
        if (lineWidth + width >= limit) breakAt(at);
        lineWidth += width;
    };
    for (size_t word = 0, end = 0; word < text.size(); word = end) {
        end = std::min(text.find(' ', word + 1), text.size());
        int64_t width = 0;
        for (const char character : text.substr(word + 1, end - word))
            width += MessageCenterCharWidth(character);
        if (width < limit) {
            append(word, width);
            continue;
        }
        for (size_t at = word; at < end; ++at) append(at, MessageCenterCharWidth(text[at]));
        breakAt(end);
    }
    breakAt(text.size());
    return wrapped;
}

void MessageCenterTextBox::AddMessage(std::string_view text, int32_t level) {
    text = text.substr(0, capacity * MessageLine::longest);
    if (RefreshDuplicate(text)) return;
    const float limit = GetHudParameter(P::MSG_MAXIMUM_WIDTH) * GetHudArea().width;
    for (const std::string_view line :
         GetWidth(text) < limit ? std::vector{text} : Wrap(text, ToPixel(limit)))
        AddLine(line, text, level);
}

void MessageCenterTextBox::AddLine(std::string_view text, std::string_view message, int32_t level) {
    text = text.substr(0, MessageLine::longest);
    if (text.empty()) return;
    if (lines.size() == capacity) lines.pop_back();
    lines.insert(lines.begin(), {std::string(text), std::string(message), MessageColourForLevel(level),
                                 GetHudParameter(P::MSG_STAY_TIME), level});
    historyOffset = 0;
}

// Refreshes a message that is there already; false when it is not. All its lines stay together, whatever
// other messages end in the same words. Messages that are all being repeated keep their order, instead of
// changing places with each repetition.
bool MessageCenterTextBox::RefreshDuplicate(std::string_view message) {
    const auto isPart = [message](const MessageLine& line) { return line.key == message; };
    const auto newest = std::ranges::find_if(lines, isPart);
    if (newest == lines.end()) return false;
    const bool stays =
        newest->time > 0 && (newest == lines.begin() || lines[0].level == MessageLine::refreshed);
    for (MessageLine& line : lines | std::views::filter(isPart)) {
        line.time = GetHudParameter(P::MSG_STAY_TIME);
        line.level = MessageLine::refreshed;
    }
    if (!stays) {
        std::ranges::stable_partition(lines, isPart);
        historyOffset = 0;
    }
    return true;
}

void MessageCenterTextBox::RemoveMessages(std::string_view keyText, bool contains) {
    std::erase_if(lines, [&](const MessageLine& line) {
        return contains ? ContainsNoCase(line.key, keyText) : line.key == keyText;
    });
}

void MessageCenterTextBox::ScrollBack() {
    if (showing) historyOffset = std::min(historyOffset + 1, capacity);
    if (!lines.empty()) lines[0].time = GetHudParameter(P::MSG_STAY_TIME);
}

int MessageCenterTextBox::CountVisibleLines() const {
    const auto live = std::ranges::count_if(lines, [](const MessageLine& line) { return line.time > 0; });
    return std::min(int(live), usualLines);
}

void MessageCenterTextBox::Age() {
    showing = false;
    const std::string pause = game->IsPaused() ? TranslateText("PAUSED") : "";  // stays until the pause ends
    for (MessageLine& line : lines) {
        if (line.time <= 0) continue;
        showing = true;
        if (line.key != pause) line.time -= float(vidMan->frameTime);
    }
    if (!showing) historyOffset = 0;
    FillRows();
}

// An old message is shown whole or not at all: its last words alone would say nothing.
void MessageCenterTextBox::FillRows() {
    const size_t room = std::min(size_t(GetBoxRows()), capacity);
    rowCount = 0;
    for (auto line = lines.begin() + ptrdiff_t(std::min(historyOffset, lines.size()));
         line != lines.end() && rowCount < room;) {
        const auto isOther = [message = std::string_view(line->key)](const MessageLine& other) {
            return other.key != message;
        };
        const auto end = std::find_if(line, lines.end(), isOther);
        if (rowCount > 0 && line->time <= 0 && size_t(end - line) > room - rowCount) return;
        for (; line != end && rowCount < room; ++line) {
            Row& row = rows[rowCount++];
            row.text = line->text;
            row.colour = line->time > 0 ? line->colour : Dim(line->colour);
        }
    }
}

void MessageCenterTextBox::Draw() {
    if (!showing) return;
    DrawBackground();
    const int lineHeight = GetLineHeight();
    int row = GetBoxRows();
    const PixelPoint start = GetTextStart(P::MSGCTR_SCREENXPOS);
    for (const Row& line : GetRows())
        Print(line.text, start.x, start.y + lineHeight * row--, line.colour, Anchor::middleLeft);
}

// --- the one message centre -----------------------------------------------------------------------

void InitMessageCenter() {
    const HudFiles files;
    const std::string fontName(StripExtension(hudLayout.GetMessageFontName()));
    if (files.IsOpen() && !fontName.empty()) messageCenter.font = LoadFlatFont(fontName + ".TGA");
    if (messageCenter.font) {
        SetBlendedDrawMode(*messageCenter.font);
        SetFontScale(fontName, GetHudParameter(P::TVOP_MCfontScale), GetHudParameter(P::TVOP_MCfontScale));
    }
    const std::lock_guard lock(messageCenter.lock);
    messageCenter.messages.Init();
    messageCenter.messages.Clear();
    messageCenter.chat.Init();
    messageCenter.initialised = true;
}

void ReinitMessageCenter() {
    const HudFiles files;
    const std::lock_guard lock(messageCenter.lock);
    messageCenter.messages.Init();
    messageCenter.chat.Init();
}

void ReleaseMessageCenter() {
    const std::lock_guard lock(messageCenter.lock);
    messageCenter.font.reset();
    messageCenter.messages.Release();
    messageCenter.chat.Release();
    messageCenter.initialised = false;
}

void DrawMessageCenter() {
    std::optional<std::string> typed;
    {
        const std::lock_guard lock(messageCenter.lock);
        messageCenter.messages.Age();
        if (messageCenter.chat.active) typed = messageCenter.chat.GetText();
    }
    messageCenter.messages.Draw();
    if (typed) messageCenter.chat.Draw(*typed);
}

void AddMessageCenterMessage(std::string_view text, int level) {
    const std::lock_guard lock(messageCenter.lock);
    if (messageCenter.initialised && level <= playerFile->messageCenterDetail)
        messageCenter.messages.AddMessage(text, level);
}

void RemoveMessageCenterMessage(std::string_view text, bool contains) {
    const std::lock_guard lock(messageCenter.lock);
    messageCenter.messages.RemoveMessages(text, contains);
}

void ClearMessageCenter() {
    const std::lock_guard lock(messageCenter.lock);
    messageCenter.messages.Clear();
}

void ShowMessageHistory() {
    const std::lock_guard lock(messageCenter.lock);
    messageCenter.messages.ScrollBack();
}

float GetMessageCenterHeight() { return usualLines * GetHudParameter(P::MSG_LINE_SIZE_Y); }

void PostAddMessageEvent(std::string_view text) {
    text = text.substr(0, MessageLine::longest);
    const EventHandle event = eventQueues->stepB.AddEvent();
    event->Init(Delivery::unrecorded, EventCategory::vfx, float(game->GetSimTime()), VfxEvent::AddMessage,
                int(text.size()));
    event->PutText(0, text);
}

void PostRemoveMessageEvent(std::string_view text, bool contains) {
    text = text.substr(0, MessageLine::longest - 1);
    FillEvent(*eventQueues->stepB.AddEvent(), Delivery::unrecorded, EventCategory::vfx,
              float(game->GetSimTime()), VfxEvent::RemoveMessage, RemoveMessage{contains, text});
}
