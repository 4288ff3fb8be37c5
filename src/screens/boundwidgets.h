// Base classes and simple widgets that the widgets of several topics use.
#pragma once

#include "ui/widgets/checkbox.h"
#include "ui/widgets/clickbutton.h"
#include "ui/widgets/slider.h"
#include "ui/widgets/text.h"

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

// A check box for a yes-or-no setting, which must outlive it.
class Options_SettingCheckBox : public Options_CheckBox {
  public:
    explicit Options_SettingCheckBox(bool& boundSetting) : setting(boundSetting) {}

    int OnPress() override;
    void OnPageEnter() override { UpdateCheckBox(); }
    void UpdateCheckBox() override { ShowChecked(setting); }

  private:
    bool& setting;
};

// A text that is asked for anew in every frame, and is not translated.
class Options_LiveText : public Options_Text {
  public:
    using Source = std::string (*)();
    explicit Options_LiveText(Source textSource) : source(textSource) { translate = false; }

    void Update() override { SetText(source()); }
    void OnPageEnter() override { Update(); }

  private:
    Source source;
};

[[nodiscard]] std::string FormatPercent(float share);  // 1 is "100%"

// A slider whose ends read "0%" and "100%", whatever values they stand for.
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
