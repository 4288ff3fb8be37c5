// The buttons that lead to the end of a session, and on to the next.
#pragma once

#include "ui/widgets/clickbutton.h"

// A button that ends a session for everybody. Where its second caption names a page, that page asks first,
// with a button of the same type.
class Options_SessionEndButton : public Options_ClickButton {
  public:
    int OnClick() final;

  protected:
    virtual int EndSession() = 0;  // returns what `OnClick` returns
    // True in the first seconds of a network game's session. A second press, or a dialog that is still open,
    // was meant for the session before.
    bool HasSessionJustBegun() const;
};

class Options_FinishSessionButton : public Options_ClickButton {
  public:
    int OnClick() override;
    void UpdateButton() override;
};

class Options_NextSessionButton : public Options_SessionEndButton {
  public:
    void UpdateButton() override;

  protected:
    int EndSession() override;
};

// False when no session follows. The menus, when given, are drawn while the rest of this one is simulated.
bool AdvanceToNextSession(Options_Screens* screens);
