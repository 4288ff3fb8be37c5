// The button that takes the player into the car.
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
