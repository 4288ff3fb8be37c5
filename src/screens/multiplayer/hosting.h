// The button that starts hosting, and the host's notices.
#pragma once

#include "screens/settings/settingspinbox.h"
#include "ui/widgets/clickbutton.h"
#include "ui/widgets/scrollingselect.h"

// Starts hosting. While a session runs, it takes all players to a new event with the track and the rules that
// are now set.
class Options_MultiSettingsOK : public Options_ClickButton {
  public:
    int OnClick() override;
};

class Options_MultiSettingsOutput : public Options_ScrollingSelect {
  public:
    void OnPageEnter() override;
    void Initialize() override;
};

class Options_SpinBoxMultiGameAnnounce : public Options_BoolSpinBox {
  public:
    Options_SpinBoxMultiGameAnnounce();

    void Step(bool up) override;
};
