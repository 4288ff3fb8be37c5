// The buttons that take the player through a race weekend: into the car, to a session's end, on to the next,
// and away after the race.
#pragma once

#include <string>

#include "ui/widgets/clickbutton.h"

class Options_ToRealtimeButton : public Options_ClickButton {
  public:
    int OnClick() override;
    void UpdateButton() override;

  private:
    bool MayDrive();
    void ClickUnattended();

    std::string tracedReason;
    uint32_t testFrames = 0;
};

class Options_FinishSessionButton : public Options_ClickButton {
  public:
    int OnClick() override;
    void UpdateButton() override;
};

class Options_NextSessionButton : public Options_ClickButton {
  public:
    int OnClick() override;
    void UpdateButton() override;
};

class Options_ButtonPostRaceNav : public Options_ClickButton {
  public:
    int OnClick() override;
};

// Hands the last results to the report tool, where one is installed.
class Options_Button_PrintResults : public Options_ClickButton {
  public:
    void OnPageEnter() override;
    int OnClick() override;
    void UpdateButton() override;

  private:
    bool toolInstalled = false;
    float printingTime = 0;  // s that it still says so
};

// False when no session follows. The menus, when given, are drawn while the rest of this one is simulated.
bool AdvanceToNextSession(Options_Screens* screens);
