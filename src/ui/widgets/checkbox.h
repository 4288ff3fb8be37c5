// A check box. Offset pairs: 0 and 1 what takes a click, 2 and 3 the label, CAPTION1.
//
// One of the application reads `IsChecked` in `OnPress`, and shows its setting with `ShowChecked`.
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

    virtual void UpdateCheckBox() {}  // every frame

    bool IsChecked() const { return checkState == checked || checkState == checkedFocus; }
    void SetChecked(bool on) { checkState = on ? checked : unchecked; }  // the picture stays
    void ShowChecked(bool on);                                           // the picture follows

    CheckState checkState = unchecked;
    int labelAlignment = Justify::left;
};
