// The button that begins the event with what has been chosen, unless that leaves nothing to race.
#pragma once

#include "ui/widgets/clickbutton.h"

class Options_CircuitSelectButton : public Options_ClickButton {
  public:
    void OnPageEnter() override;
    int OnClick() override;

  private:
    void StartWeekend();
    void GoOnToHosting();
};
