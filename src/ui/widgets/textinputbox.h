// A line of text that is typed. It is edited from the press that gives it the keyboard until Enter, Escape or
// the loss of the keyboard. Offset pairs 0 and 1 hold the text.
#pragma once

#include <string>
#include <string_view>

#include "ui/basegizmo.h"

class Options_TextInputBox : public Options_BaseGizmo {
  public:
    enum class InputMode { anyCharacter, fileName, address };

    explicit Options_TextInputBox(InputMode mode = InputMode::anyCharacter) : inputMode(mode) {}

    void Draw() override;
    bool ReadCustomData(ScriptLines& lines) override;
    bool WriteCustomData(ScriptWriter& out) const override;
    bool EditCustomData() override;
    bool OnKeys(KeyCodes keys) override;
    bool AcceptsKeyboardFocus() const override { return editable && IsVisible() && !IsDisabled(); }
    void TakeKeyboardFocus() override;
    int OnMousePress() override;
    int OnMouseRelease() override { return OnClick(); }
    int OnPress() override;
    void Initialize() override { StartEditing(true); }
    void Update() override;

    virtual void StartEditing(bool reset);
    virtual void UpdateInput() {}  // every frame
    virtual void OnCommit() {}     // whenever an edit ends

    const std::string& GetText() const { return *text; }
    bool SetText(std::string_view newText);  // up to a character that is refused; false when it is the same
    void SetNumber(int number);
    void SetTextAndDefault(std::string_view newText);  // nothing when it is too long
    // From now on the caller's text is edited, which must outlive the box.
    void SetBuffer(std::string& buffer, int size);
    void SetMaxLength(int size) { maxLength = size; }  // one more than the characters that it takes
    bool IsEditing() const { return editing; }
    bool IsGivenUp() const { return givenUp; }  // while its edit ends with Escape

    InputMode inputMode;
    bool editable = true, showCaret = true;
    bool password = false;            // shown as asterisks
    bool clearOnEdit = true;          // an edit begins with `defaultText`
    bool keepFocus = false;           // on Enter and Escape
    bool stopOnActionResult = false;  // the first enter action that answers other than 0 is the last
    std::string defaultText;
    std::string fitText;  // unless empty, typing stops at its width
    ActionList enterActions;

  protected:
    void EndEditing();

  private:
    bool Accepts(unsigned char character, bool first) const;
    void FollowKeyFocus();
    bool HandleKey(uint16_t key);
    bool Type(unsigned char character);
    void Enter();
    void PassFocusOn();

    std::string ownText;
    std::string* text = &ownText;
    size_t caret = 0;  // where the next character goes
    int maxLength = 256;
    bool editing = false, givenUp = false;
};
