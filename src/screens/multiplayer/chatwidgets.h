// The lists that show the chat, and the buttons that belong to them.
#pragma once

#include "screens/multiplayer/serverlist.h"
#include "ui/chatlist.h"
#include "ui/widgets/clickbutton.h"

// What lists of chat lines have in common, whoever fills them.
template <class List>
class Options_ChatRows : public List {
  public:
    static constexpr int keptRows = 80;
    Options_ChatRows() { this->maxRows = keptRows; }
};

class Options_ChatOutput : public Options_ChatRows<Options_ScrollingSelect> {
};  // the lobby's chat, which stays empty
class Options_MultiChatOutput : public Options_ChatRows<Options_ChatList> {};

// Has a second view beside the chat, into which nothing is written.
class Options_ComboChatOutput : public Options_MultiChatOutput {
  public:
    void DrawList() override;
};

void ClearMultiChatOutputs();

class Options_ToggleComboChatOut : public Options_ToggleButton {
  public:
    explicit Options_ToggleComboChatOut(bool downForChat) { inverted = downForChat; }

    int32_t* GetValuePointer() override;
};

// Begins a line to the selected driver in the chat input of its page.
class Options_Whisper : public Options_ClickButton {
  public:
    int OnClick() override;
};
