/*
 * Adds a chat line, selects it and plays the chat sound; the autoscroll setting decides whether
 * the view follows.
 */
#include "ui/chatlist.h"

#include "game/settings/mpfile.h"
#include "sound/soundman.h"
#include "ui/optionsscreens.h"

void Options_ChatList::AddChatLine(std::string_view text, uint32_t colour) {
    // Measured before the line is added. With last top row 10 and top row 7 this is 3; one more
    // row makes the last 11, and 11 - 3 - 1 keeps the view at 7.
    const int rowsFromEnd = maxTopRow - topRow;
    AddWrappedText(text, colour);
    SelectIndex(GetItemCount() - 1, mpFile->autoscrollChat);
    if (!mpFile->autoscrollChat) ScrollTo(maxTopRow - rowsFromEnd - 1);
    PlayNotificationSound(Notification::chatMessage);
}
