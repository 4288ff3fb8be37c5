// The widgets that tune how the driving controls are read and how the wheel pushes back. A change is in the
// controller's settings at once.
#pragma once

#include <array>

#include "input/controls.h"
#include "screens/boundwidgets.h"
#include "screens/settings/sbspinbox.h"
#include "screens/settings/sliders.h"
#include "ui/widgets/checkbox.h"

class Options_FFBControlTypeSpinBox : public Options_SettingSpinBox {
  public:
    Options_FFBControlTypeSpinBox();

    void Step(bool up) override;
    void RefreshCaption() override;
};

// It also tells the range that the wheel reports, where that is another.
class Options_SteeringWheelRangeSpinBox : public Options_SettingSpinBox {
  public:
    void OnPageEnter() override;
    void Step(bool up) override;
    void RefreshCaption() override;

  private:
    struct RecentRange {
        int32_t degrees = 0;
        float timer = 0;  // s for which the wheel may still report it
    };
    std::array<RecentRange, 4> recent;
};

// Kept with the player's car in his career.
class Options_MaxSteeringTorque : public Options_SettingSpinBox {
  public:
    void Step(bool up) override;
    void RefreshCaption() override;
};

class Options_FFBSlider : public Options_HSliderBar {
  public:
    enum class Shown { asPercentage, asNumber };
    Options_FFBSlider(float& boundSetting, float minimum, float maximum, Shown how)
        : Options_HSliderBar(minimum, maximum), setting(boundSetting), shown(how) {}

    SliderValue GetValuePointer() override { return &setting; }
    void UpdateSlider() override;

  private:
    float& setting;
    Shown shown;
};

// Of the steering's axis, as a share of the way from its centre to each end.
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

// How fast a key moves its control. It is off while axes drive that.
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
