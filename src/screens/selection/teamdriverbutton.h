// The buttons that leave the vehicle's and the track's pages.
#pragma once

#include "ui/widgets/clickbutton.h"

// On to the next step of the game mode.
class Options_TeamDriverButton : public Options_ClickButton {
  public:
    void UpdateButton() override;
    int OnClick() override;

  private:
    void EnterHostsSession();
};

// The script's actions do its work.
class Options_ButtonTrackPageBack : public Options_ClickButton {};
