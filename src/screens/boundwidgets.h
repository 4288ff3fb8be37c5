// Two bases that widgets of several topics share.
#pragma once

#include "ui/widgets/clickbutton.h"
#include "ui/widgets/slider.h"

// A slider whose value is written as a percentage: 1 is "100%".
class Options_SBSlider : public Options_HSliderBar {
  public:
    using Options_HSliderBar::Options_HSliderBar;

    void UpdateSlider() override;
};

// A toggle button for a yes-or-no setting, which must outlive it.
class Options_SettingToggle : public Options_ToggleButton {
  public:
    explicit Options_SettingToggle(bool& boundSetting) : setting(boundSetting) {}

    void SyncState() override;
    int OnPress() override;

  private:
    bool& setting;
};
