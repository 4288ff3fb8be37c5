// Buttons with which a host, or a player who races alone, begins the race or the whole weekend anew.
#pragma once

#include "screens/session/nextsession.h"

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
