// The game's lines of typed text: names that a button takes from `menuState`, settings, and the chat.
#pragma once

#include <string>

#include "screens/widgettype.h"
#include "ui/widgets/textinputbox.h"

class PFString;

class OptionsTextInput : public Options_TextInputBox {
  public:
    struct Plan {
        InputMode filter = InputMode::fileName;
        int size = 256;                 // one more than the number of characters that fit
        std::string* buffer = nullptr;  // if given, the input edits this text, not one of its own
        PFString* setting = nullptr;    // if given, the input shows this setting and stores into it
        size_t widestText = 0;          // the widest text that fits, in letters "W"; 0: no limit
    };
    static bool IsTextInput(WidgetType type);

    explicit OptionsTextInput(WidgetType widgetType);

    void Initialize() override;
    void OnPageEnter() override;
    bool OnKeys(KeyCodes keys) override;
    void UpdateInput() override;
    void OnCommit() override;
    void Apply() override;

  private:
    void ShowGameName();
    void ShowSetting();
    void StoreSetting();
    void SendChatLine() const;
    bool IsChatShown() const;

    const WidgetType type;
    const Plan plan;
    std::string knownSetting;  // the setting's value when it was last shown or stored
};
