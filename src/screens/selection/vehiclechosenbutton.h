// The button that leaves the vehicle's page.
#pragma once

#include "ui/widgets/clickbutton.h"

// Leads on to the next step of the game mode.
class Options_TeamDriverButton : public Options_ClickButton {
  public:
    void UpdateButton() override;
    int OnClick() override;
};
