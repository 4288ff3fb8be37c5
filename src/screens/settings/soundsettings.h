// The spin boxes and sliders of the sound.
#pragma once

#include "screens/boundwidgets.h"
#include "screens/settings/settingspinbox.h"
#include "screens/widgettype.h"

class Options_SoundChannelsSpinBox : public Options_SettingSpinBox {
  public:
    void Step(bool up) override;
    void RefreshCaption() override;
};

// Outside a session, the sound starts anew when the page is left with other speakers.
class Options_SpeakerConfigSpinBox : public Options_SettingSpinBox {
  public:
    Options_SpeakerConfigSpinBox();

    void OnPageEnter() override;
    void Apply() override;
    void Step(bool up) override;
    void RefreshCaption() override;

  private:
    int32_t channelsAtEntry = 0;
};

// A volume, where 1 is "100%". The spotter and the music follow a change at once.
class Options_VolumeSlider : public Options_HPercentSlider {
  public:
    Options_VolumeSlider(WidgetType widgetType, float& volume, float loudest)
        : Options_HPercentSlider(volume, 0, loudest), type(widgetType) {}

    void UpdateSlider() override;

  private:
    const WidgetType type;
};
