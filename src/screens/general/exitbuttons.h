// Buttons that lead out of a page, a session, the menus or the program.
#pragma once

#include "ui/widgets/clickbutton.h"

// Asks first, on the page "EXIT GAME".
class Options_ExitGameButton : public Options_ClickButton {
  public:
    int OnClick() override;
};

// Ends the session.
class Options_BackToMainButton : public Options_ClickButton {
  public:
    int OnClick() override;
    void UpdateButton() override;
};

// Has the menus built anew, from the script that is chosen or from the program's own folder.
class Options_ButtonChangeUI : public Options_ClickButton {
  public:
    enum Kind { cycle, reset };
    explicit Options_ButtonChangeUI(Kind buttonKind) : kind(buttonKind) {}

    int OnClick() override;

  private:
    Kind kind;
};

// Leads from the settings back to the monitor. Outside a session, the button's actions say where to go.
class Options_BasicControlNavButton : public Options_ClickButton {
  public:
    int OnClick() override;
};

// A button that the cancel control of plug-ins works as well.
class Options_ButtonCancelToMainMenu : public Options_ClickButton {
  public:
    void UpdateButton() override;
};

// Plays the movie that CAPTION2 names.
class Options_FullScreenBink : public Options_ClickButton {
  public:
    int OnPress() override;
};

// Hides while a carousel moves.
class Options_ElusiveButton : public Options_ClickButton {
  public:
    void UpdateButton() override;
};

// Cannot be hidden.
class Options_ButtonPopup : public Options_ClickButton {
  public:
    void UpdateButton() override { SetVisible(true); }
};

// Shows only while no session is loaded.
class Options_OnlySetupPhaseButton : public Options_ClickButton {
  public:
    void OnPageEnter() override;
    void UpdateButton() override;
};

class Options_ButtonGarageNavigateBackToMonitor : public Options_ClickButton {
  public:
    int OnClick() override;
};
