// The button that begins the event with what has been chosen, unless that leaves nothing to race.
#pragma once

#include "ui/widgets/clickbutton.h"

// Goes back to the mod's own rules and pay, since those of a season are for its own races. Does nothing while
// a session is loaded.
void LeaveSeason();

class Options_CircuitSelectButton : public Options_ClickButton {
  public:
    void OnPageEnter() override;
    int OnClick() override;

  private:
    void StartWeekend();
    void GoOnToHosting();
};
