// With these a host, or a player who races alone, changes the field and restarts sessions.
#pragma once

#include "screens/session/sessionbuttons.h"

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

class Options_MultiplayerRestart : public Options_SessionEndButton {
  public:
    enum Scope { weekend, race };
    explicit Options_MultiplayerRestart(Scope what) : scope(what) {}

    void UpdateButton() override { SetDisabled(!MayRestart() || HasSessionJustBegun()); }

  protected:
    int EndSession() override;

  private:
    bool MayRestart() const;

    const Scope scope;
};
