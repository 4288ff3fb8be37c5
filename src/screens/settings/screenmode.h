// The display's configuration. These widgets only collect choices, and find each other by their types; the
// button writes the choices to Config.ini and has the display started anew.
#pragma once

#include <string>
#include <vector>

#include "screens/settings/settingspinbox.h"
#include "ui/widgets/checkbox.h"
#include "ui/widgets/clickbutton.h"
#include "ui/widgets/text.h"

// Steps through texts, each of which stands for a number.
class Options_SpinBoxConfigVideo : public Options_SettingSpinBox {
  public:
    Options_SpinBoxConfigVideo() = default;
    // The texts stand for their positions.
    Options_SpinBoxConfigVideo(std::initializer_list<std::string_view> texts, int32_t chosen);

    void Step(bool up) override;
    void RefreshCaption() override { SetText(GetString(index)); }

    int32_t GetChoice() const { return codes.empty() ? 0 : codes[size_t(index)]; }

  protected:
    virtual void OnChoiceChanged() {}
    void ClearChoices();
    void AddChoice(std::string_view label, int32_t code, bool chosen);

  private:
    std::vector<int32_t> codes;
    int32_t index = 0;
};

class Options_SpinBoxConfigVideoDriver : public Options_SpinBoxConfigVideo {
  public:
    Options_SpinBoxConfigVideoDriver();

  private:
    void OnChoiceChanged() override;
};

// The resolution. The choice is the number of the first mode with that size and colour depth.
class Options_SpinBoxConfigVideoResolution : public Options_SpinBoxConfigVideo {
  public:
    Options_SpinBoxConfigVideoResolution() { Rebuild(); }
    void Rebuild();

  private:
    void OnChoiceChanged() override;
};

// The refresh rate, in Hz.
class Options_SpinBoxConfigVideoRefresh : public Options_SpinBoxConfigVideo {
  public:
    Options_SpinBoxConfigVideoRefresh() { Rebuild(); }
    void Rebuild();
};

class Options_SpinBoxConfigVideoFSAA : public Options_SpinBoxConfigVideo {
  public:
    Options_SpinBoxConfigVideoFSAA() { Rebuild(); }
    void Rebuild();
};

// Cannot be changed: it only tells what the shader level allows.
class Options_SpinBoxConfigVideoBloom : public Options_SpinBoxConfigVideo {
  public:
    using Options_SpinBoxConfigVideo::Options_SpinBoxConfigVideo;
    void Update() override;
};

class Options_CheckBoxConfigVideo : public Options_CheckBox {
  public:
    explicit Options_CheckBoxConfigVideo(bool on) { SetChecked(on); }
    void UpdateCheckBox() override { SetState(checkState); }
};

// Is always checked on a narrow screen, which has no other layout.
class Options_CheckBoxConfigVideoWidescreenUI : public Options_CheckBoxConfigVideo {
  public:
    using Options_CheckBoxConfigVideo::Options_CheckBoxConfigVideo;
    void UpdateCheckBox() override;
};

// Can be checked only for three screens side by side.
class Options_CheckBoxConfigVideoMultiView : public Options_CheckBoxConfigVideo {
  public:
    using Options_CheckBoxConfigVideo::Options_CheckBoxConfigVideo;
    void UpdateCheckBox() override;
};

class Options_ButtonConfigApplyChanges : public Options_ClickButton {
  public:
    void UpdateButton() override { SetDisabled(false); }
    int OnClick() override;
};

// A line about the machine, or about the chosen driver.
class Options_TextConfigDesc : public Options_Text {
  public:
    explicit Options_TextConfigDesc(WidgetType widgetType) : type(widgetType) {}
    void Initialize() override;

  private:
    const WidgetType type;
};
