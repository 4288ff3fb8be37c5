// The buttons that save the controls in a file and load them, and the spin box of the ready-made sets.
#pragma once

#include "screens/settings/settingspinbox.h"
#include "ui/widgets/clickbutton.h"

class Options_AddControllerButton : public Options_ClickButton {
  public:
    int OnClick() override;
    void UpdateButton() override;
};

class Options_ButtonLoadController : public Options_ClickButton {
  public:
    int OnClick() override;
};

// A step loads the controller file of the name that it then shows, or else the built-in set.
class Options_BasicControlsSpinBox : public Options_SBSpinBox {
  public:
    Options_BasicControlsSpinBox();

    void Initialize() override;
    void OnPageEnter() override;
    void Step(bool up) override;
    void RefreshCaption() override { SetText(GetString(*value)); }
};
