// The lists that show the chat, and the buttons that belong to them.
#pragma once

#include "ui/chatlist.h"
#include "ui/widgets/clickbutton.h"

// For the lobby's chat, to which no service is connected.
class Options_ChatOutput : public Options_ScrollingSelect {
  public:
    void OnPageEnter() override;
    void Initialize() override;
};

class Options_SessionChatList : public Options_ChatList {
  public:
    void OnPageEnter() override;
    void Initialize() override;
};

class Options_MultiChatOutput : public Options_SessionChatList {};

// Has a second view beside the chat, into which nothing is written.
class Options_ComboChatOutput : public Options_SessionChatList {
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
