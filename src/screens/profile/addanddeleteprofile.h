// Making and deleting profiles, and the name of the one in use.
#pragma once

#include "ui/widgets/clickbutton.h"
#include "ui/widgets/text.h"

// Makes a profile of the name that was typed, and takes it up.
class Options_AddProfileButton : public Options_ClickButton {
  public:
    int OnClick() override;
    void UpdateButton() override;

    void SetNewProfileMode(bool on);  // whether the page asks for a name

  private:
    bool needsName = true;
};

// Deletes the profile in use, with all that its folder holds.
class Options_DeleteProfileButton : public Options_ClickButton {
  public:
    int OnClick() override;
};

// A press of the right mouse button shows or hides the driver's statistics.
class Options_TextValueProfileName : public Options_Text {
  public:
    Options_TextValueProfileName() { translate = false; }

    void Initialize() override;
    void OnPageEnter() override { Initialize(); }
    void Update() override;
    int OnRightPress() override;
};

void TakeUpProfile();  // called when a profile was loaded: takes its mod, track, vehicle and controls
