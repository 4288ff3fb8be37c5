// The push button, and the button that stays down while a value is set.
//
// A button of the application does its work in `OnClick` and keeps its looks up to date in `UpdateButton`.
#pragma once

#include "ui/basegizmo.h"

class Options_ClickButton : public Options_BaseGizmo {
  public:
    enum State { unclicked, clicked, unclickedFocus, clickedFocus, disabledState };

    void Draw() override;
    void SetDisabled(bool on) override;
    int OnFocus() override;
    void OnLostFocus() override;
    int OnMousePress() override;    // `OnPress`, and the CLICK actions when it answers 0
    int OnMouseRelease() override;  // on the button: `OnClick`, and the RELEASE actions when it answers 0
    void OnMouseMove() override;
    void Update() override;

    virtual void SetClicked(bool pressed);
    virtual void SetFocused(bool focused);
    virtual void UpdateButton() {}  // every frame

    bool IsFocused() const { return state == unclickedFocus || state == clickedFocus; }
    bool IsClicked() const { return state == clicked || state == clickedFocus; }

  protected:
    int Press();    // the hook and the actions of a press,
    int Release();  // and of a release, without a change of the looks

  private:
    void SetLook(bool pressed, bool focused);
    int GetCaptionFont() const;
};

// The answer of `OnFocus` for a widget in its new state. When that is animated, the sound waits a little.
int DelayFocusSound(const Options_BaseGizmo& gizmo, int& delay);

// Shows CAPTION2 while the value is set, else CAPTION3.
class Options_ToggleButton : public Options_ClickButton {
  public:
    void Draw() override;
    int OnMousePress() override;  // flips the value before `OnPress`
    int OnMouseRelease() override;
    void Update() override;

    virtual void SyncState();                              // before every draw
    virtual int32_t* GetValuePointer() { return &value; }  // none disables the button

    bool inverted = false;  // it is down while the value is 0
    int32_t value = 0;
};
