// Sliders of the view and of the volumes. Each edits a setting in place, which must outlive it.
#pragma once

#include "screens/widgettype.h"
#include "ui/widgets/slider.h"

// Its ends read "0%" and "100%", whatever they stand for.
class Options_HPercentSlider : public Options_HSliderBar {
  public:
    Options_HPercentSlider(float& boundSetting, float minimum, float maximum)
        : Options_HSliderBar(minimum, maximum), setting(boundSetting) {}

    SliderValue GetValuePointer() override { return &setting; }
    void UpdateSlider() override;

  protected:
    float GetShare() const { return (setting - minValue) / (maxValue - minValue); }

    float& setting;
};

// From "-100%" to "100%" in steps of five.
class Options_ExaggerateYawSlider : public Options_HPercentSlider {
  public:
    Options_ExaggerateYawSlider();

    void OnThumbMoved() override;
    void UpdateSlider() override;

  private:
    int GetNearestStep() const;
};

// 1 is "100%". The spotter and the music follow at once.
class Options_VolumeSlider : public Options_HPercentSlider {
  public:
    Options_VolumeSlider(WidgetType widgetType, float& volume, float loudest)
        : Options_HPercentSlider(volume, 0, loudest), type(widgetType) {}

    void UpdateSlider() override;

  private:
    const WidgetType type;
};
