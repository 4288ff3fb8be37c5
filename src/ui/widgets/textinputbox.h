// A line of text that the user types. Editing begins with the press that gives the box the keyboard, and ends
// with Enter, Escape or the loss of the keyboard. Offset pairs 0 and 1 enclose the text.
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
    virtual void UpdateInput() {}  // called every frame
    virtual void OnCommit() {}     // called when editing ends, after Enter or Escape, and by `SetNumber`

    const std::string& GetText() const { return *text; }
    // Stops at the first character that is refused; false when the text is the same.
    bool SetText(std::string_view newText);
    void SetNumber(int number);
    void SetTextAndDefault(std::string_view newText);  // does nothing when the text is too long
    // From now on the box edits the caller's text, which must outlive the box.
    void SetBuffer(std::string& buffer, int size);
    void SetMaxLength(int size) { maxLength = size; }  // one more than the number of characters that fit
    bool IsEditing() const { return editing; }
    bool IsGivenUp() const { return givenUp; }  // true while an edit is being ended with Escape

    InputMode inputMode;
    bool editable = true, showCaret = true;
    bool password = false;            // shown as asterisks
    bool clearOnEdit = true;          // editing begins with `defaultText`, not with the old text
    bool keepFocus = false;           // Enter and Escape leave the keyboard to the box
    bool stopOnActionResult = false;  // an enter action that gives other than 0 is the last one performed
    std::string defaultText;
    std::string fitText;  // if not empty, the text cannot become wider than this one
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
