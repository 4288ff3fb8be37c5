// The opponents' strength and aggression, and the damage. Touching a slider makes the difficulty "Custom".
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

// Sets the opponents' strength of one game mode. While that mode is chosen, the settings in use change as
// well.
class Options_AIDriverStrengthSlider : public Options_DifficultySlider {
  public:
    Options_AIDriverStrengthSlider(WidgetType widgetType, GameModeSettings& settings);

    void OnThumbMoved() override;

  private:
    const ProfileMode mode;
};

// Sets the damage of one game mode. While that mode is chosen, the settings in use change as well, except in
// a network game, whose clients have been told the old value.
class Options_DamageMultiplierSlider : public Options_DifficultySlider {
  public:
    Options_DamageMultiplierSlider(WidgetType widgetType, GameModeSettings& settings);

    void OnThumbMoved() override;

  private:
    const ProfileMode mode;
};

// How aggressive the opponents are. A mark shows what the season recommends.
class Options_AIAggressionSlider : public Options_DifficultySlider {
  public:
    Options_AIAggressionSlider();

    void OnPageEnter() override;
    void Draw() override;

  private:
    float recommended = -1;
};
