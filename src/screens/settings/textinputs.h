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
        int size = 256;                 // one more than the characters that it takes
        std::string* buffer = nullptr;  // that is edited in place of its own text
        PFString* setting = nullptr;    // that it shows, and stores into
        size_t widestText = 0;          // in letters "W"; 0: no limit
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
    std::string knownSetting;  // as it was last shown or stored
};
