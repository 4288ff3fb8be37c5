// The line in which the driver types his chat, and how a chat message reads.
#include "foundation/text.h"
#include "hud/layout/hudlayout.h"
#include "hud/messagecenter.h"
#include "hud/onscreen.h"
#include "world/vidman.h"

namespace {

using P = HudParam;

constexpr int longestChat = 511;

}  // namespace

void ChatInputBox::Init() { MessageFontBox::Init(1, P::CHATBOX_SCREENXPOS, P::CHATBOX_TEXXPOS, opaqueWhite); }

void ChatInputBox::SetText(std::string_view typed) {
    int room = ToPixel(GetHudParameter(P::CHAT_MAXIMUM_WIDTH) * GetHudArea().width);
    size_t kept = 0;
    for (; kept < std::min(typed.size(), MessageLine::longest); ++kept)
        if ((room -= MessageCenterCharWidth(typed[typed.size() - 1 - kept])) < 0) break;
    text = typed.substr(typed.size() - kept);
    if (!text.empty() && int64_t(2 * vidMan->realTimeSinceRestart) % 2 != 0) text.pop_back();
}

void ChatInputBox::Draw(std::string_view line) {
    DrawBackground();
    const PixelPoint start = GetTextStart(P::CHATBOX_SCREENXPOS);
    Print(line, start.x, start.y, opaqueWhite, Anchor::middleLeft);
}

std::string FormatChatPrefix(std::string_view sender) {
    return CopyStringN(std::string(sender) + ": ", longestChat);
}

std::string FormatChatLine(std::string_view message, std::string_view sender) {
    return message.empty() ? "" : CopyStringN(FormatChatPrefix(sender) += message, longestChat);
}

void ActivateChatInput(std::string_view text) {
    const std::lock_guard lock(messageCenter.lock);
    messageCenter.chat.active = true;
    messageCenter.chat.SetText(text);
}

void DeactivateChatInput() {
    const std::lock_guard lock(messageCenter.lock);
    messageCenter.chat.active = false;
    messageCenter.chat.SetText({});
}
