// Buttons with which a host, or a player who races alone, adds an opponent to the field or removes a driver.
#pragma once

#include "ui/widgets/clickbutton.h"

class VehicleSlot;

class Options_KickButton : public Options_ClickButton {
  public:
    int OnClick() override;
    void UpdateButton() override { SetDisabled(!FindTarget()); }

  private:
    static VehicleSlot* FindTarget();
};

class Options_AddAIButton : public Options_ClickButton {
  public:
    void OnPageEnter() override;
    int OnClick() override;
    void UpdateButton() override { SetDisabled(!CanAddAI()); }

    [[nodiscard]] bool CanAddAI() const;

  private:
    void AddOffline();

    int slotLimit = 0;
};
