// The buttons of the pages after a race: on to the standings or the menus, and the results on paper.
#pragma once

#include "ui/widgets/clickbutton.h"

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
    float printingTime = 0;  // s for which the caption is still "Printing..."
};
