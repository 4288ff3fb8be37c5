// Making and deleting profiles, and the name of the one in use.
#pragma once

#include "ui/widgets/clickbutton.h"
#include "ui/widgets/text.h"

// Makes one of the name that was typed, and takes it up.
class Options_AddProfileButton : public Options_ClickButton {
  public:
    int OnClick() override;
    void UpdateButton() override;

    void SetNewProfileMode(bool on);  // whether the page asks for a name

  private:
    bool needsName = true;
};

// Deletes the one in use, with all that its folder holds.
class Options_DeleteProfileButton : public Options_ClickButton {
  public:
    int OnClick() override;
};

// The right button shows and hides the driver's statistics.
class Options_TextValueProfileName : public Options_Text {
  public:
    Options_TextValueProfileName() { translate = false; }

    void Initialize() override;
    void OnPageEnter() override { Initialize(); }
    void Update() override;
    int OnRightPress() override;
};

void TakeUpProfile();  // one has been loaded: its mod, track, vehicle and controls follow
