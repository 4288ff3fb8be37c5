// The sliders that tune how the driving controls are read: dead zone, sensitivity and the speed of keys. A
// change is in the controller's settings at once.
#pragma once

#include "input/controls.h"
#include "screens/boundwidgets.h"

// The dead zone of the steering's axis, as a share of the way from its centre to each end.
class Options_ControlDeadzoneSlider : public Options_SBSlider {
  public:
    Options_ControlDeadzoneSlider() : Options_SBSlider(0, 0.5f) {}

    void OnPageEnter() override;
    void OnThumbMoved() override;
    SliderValue GetValuePointer() override { return &share; }

  private:
    float share = 0;
};

class Options_ControlSensitivitySlider : public Options_SBSlider {
  public:
    explicit Options_ControlSensitivitySlider(float& boundSetting)
        : Options_SBSlider(0, 2), setting(boundSetting) {}

    void OnPageEnter() override { atPageEntry = setting; }
    void OnThumbMoved() override;  // in steps of 5 %
    bool OnKeys(KeyCodes) override { return false; }
    SliderValue GetValuePointer() override { return &setting; }

  private:
    float& setting;
    float atPageEntry = 0;
};

class Options_SpeedSensitivitySlider : public Options_HPercentSlider {
  public:
    explicit Options_SpeedSensitivitySlider(float& boundSetting)
        : Options_HPercentSlider(boundSetting, 0, 1) {}

    bool OnKeys(KeyCodes) override { return false; }
};

// How fast a key moves its control. The slider is off while an axis drives that control.
class Options_DigitalControlRateSlider : public Options_SBSlider {
  public:
    Options_DigitalControlRateSlider(float& boundSetting, Control ofControl)
        : Options_SBSlider(0.01f, 1), setting(boundSetting), control(ofControl) {}

    bool OnKeys(KeyCodes) override { return false; }
    SliderValue GetValuePointer() override { return &setting; }
    void UpdateSlider() override;

  private:
    float& setting;
    Control control;
};
