// The opponents' strength and aggression, and the damage. To touch one makes the difficulty "Custom".
#pragma once

#include "game/settings/profilesettings.h"
#include "screens/widgettype.h"
#include "ui/widgets/slider.h"

class Options_DifficultySlider : public Options_HSliderBar {
  public:
    Options_DifficultySlider(WidgetType widgetType, SliderValue boundSetting, float minimum, float maximum)
        : Options_HSliderBar(minimum, maximum), type(widgetType), setting(boundSetting) {}

    void Initialize() override;
    int OnPress() override;
    SliderValue GetValuePointer() override { return setting; }
    void UpdateSlider() override;

  protected:
    const WidgetType type;
    const SliderValue setting;
};

// While its game mode is the chosen one, a change also reaches the settings in use.
class Options_AIDriverStrengthSlider : public Options_DifficultySlider {
  public:
    Options_AIDriverStrengthSlider(WidgetType widgetType, GameModeSettings& settings);

    void OnThumbMoved() override;

  private:
    const ProfileMode mode;
};

// The same, but for a host, whose clients have been told the old value.
class Options_DamageMultiplierSlider : public Options_DifficultySlider {
  public:
    Options_DamageMultiplierSlider(WidgetType widgetType, GameModeSettings& settings);

    void OnThumbMoved() override;

  private:
    const ProfileMode mode;
};

// A mark shows what the season recommends.
class Options_AIAggressionSlider : public Options_DifficultySlider {
  public:
    Options_AIAggressionSlider();

    void OnPageEnter() override;
    void Draw() override;

  private:
    float recommended = -1;
};
