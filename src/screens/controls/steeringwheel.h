// The settings of the wheel: how it pushes back, and how far it turns. A change is in the controller's
// settings at once.
#pragma once

#include <array>

#include "screens/boundwidgets.h"
#include "screens/settings/settingspinbox.h"

class Options_FFBControlTypeSpinBox : public Options_SettingSpinBox {
  public:
    Options_FFBControlTypeSpinBox();

    void Step(bool up) override;
    void RefreshCaption() override;
};

// How far the wheel turns. The text also tells the range that the wheel itself reports, where that differs.
class Options_SteeringWheelRangeSpinBox : public Options_SettingSpinBox {
  public:
    void OnPageEnter() override;
    void Step(bool up) override;
    void RefreshCaption() override;

  private:
    struct RecentRange {
        int32_t degrees = 0;
        float timer = 0;  // s for which the wheel may still report these degrees
    };
    std::array<RecentRange, 4> recent;
};

// The setting is kept with the player's car in his career.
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
