// A button that stays selected, as one of those named "LVL1" to "LVL3" on its page or layer. It turns over
// with an animation, and a click takes effect when that has ended.
#pragma once

#include "ui/widgets/clickbutton.h"

class Options_SmartButton : public Options_ClickButton {
  public:
    enum Look {
        normal,
        pressed,
        normalFocus,
        selected,
        unavailable,
        pressedSelected,
        selectedFocus,
        turningSelected,
        turningNormal
    };

    void SetDisabled(bool on) override;
    void SetClicked(bool down) override;
    void SetFocused(bool on) override;
    int OnFocus() override;
    void OnLostFocus() override { SetFocused(false); }
    int OnMousePress() override;
    int OnMouseRelease() override;
    void Update() override;

  private:
    bool IsTurning() const { return state == turningSelected || state == turningNormal; }
    void Turn(Look turning);
    void UnselectOthers() const;

    bool clickPending = false;
};
