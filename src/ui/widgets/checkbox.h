// A check box. Offset pairs: 0 and 1 enclose the part that takes clicks, 2 and 3 the label, which is
// CAPTION1.
//
// Check boxes of the application read `IsChecked` in `OnPress`, and show their setting with `ShowChecked`.
#pragma once

#include "ui/basegizmo.h"

class Options_CheckBox : public Options_BaseGizmo {
  public:
    enum CheckState { checked, unchecked, checkedFocus, uncheckedFocus, disabledState };

    void Draw() override;
    int OnFocus() override;
    void OnLostFocus() override;
    int OnMousePress() override;
    void Initialize() override;
    void Update() override;

    virtual void UpdateCheckBox() {}  // called every frame

    bool IsChecked() const { return checkState == checked || checkState == checkedFocus; }
    void SetChecked(bool on) { checkState = on ? checked : unchecked; }  // leaves the picture as it is
    void ShowChecked(bool on);                                           // changes the picture as well

    CheckState checkState = unchecked;
    int labelAlignment = Justify::left;
};
