// The buttons that take the player through a race weekend: into the car, to a session's end, on to the next,
// and away after the race.
#pragma once

#include <string>

#include "ui/widgets/clickbutton.h"

// A button that ends a session for everybody. Where its second caption names a page, that page asks first,
// with a button of the same type.
class Options_SessionEndButton : public Options_ClickButton {
  public:
    int OnClick() final;

  protected:
    virtual int EndSession() = 0;  // as `OnClick`
    // In the first seconds of a network game's session. Neither a second press nor a dialog that is still
    // open is meant for it.
    bool HasSessionJustBegun() const;
};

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

class Options_NextSessionButton : public Options_SessionEndButton {
  public:
    void UpdateButton() override;

  protected:
    int EndSession() override;
};

class Options_ButtonPostRaceNav : public Options_ClickButton {
  public:
    int OnClick() override;
    void UpdateButton() override;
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
