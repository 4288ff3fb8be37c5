// The push button, and the toggle button, which stays down while a value is set.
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
    int OnMousePress() override;  // calls `OnPress`, and performs the CLICK actions when that gives 0
    // Calls `OnClick`, if the pointer is on the button, and performs the RELEASE actions when that gives 0.
    int OnMouseRelease() override;
    void OnMouseMove() override;
    void Update() override;

    virtual void SetClicked(bool pressed);
    virtual void SetFocused(bool focused);
    virtual void UpdateButton() {}  // called every frame, except for toggle buttons

    bool IsFocused() const { return state == unclickedFocus || state == clickedFocus; }
    bool IsClicked() const { return state == clicked || state == clickedFocus; }

  protected:
    int Press();    // what `OnMousePress` does besides changing the looks
    int Release();  // what `OnMouseRelease` does besides changing the looks

  private:
    void SetLook(bool pressed, bool focused);
    int GetCaptionFont() const;
};

// What `OnFocus` returns for a widget that has just got its new state. If that state is animated, this delays
// the focus sound a little.
int DelayFocusSound(const Options_BaseGizmo& gizmo, int& delay);

// A button that stays down while a value is set. It shows CAPTION2 while the value is set, else CAPTION3.
class Options_ToggleButton : public Options_ClickButton {
  public:
    void Draw() override;
    int OnMousePress() override;  // flips the value before `OnPress`
    int OnMouseRelease() override;
    void Update() override;

    virtual void SyncState();                              // called before every drawing
    virtual int32_t* GetValuePointer() { return &value; }  // null disables the button

    bool inverted = false;  // the button is down while the value is 0
    int32_t value = 0;
};
