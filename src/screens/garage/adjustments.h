// The spin boxes and sliders that change the player's setup.
#pragma once

#include "screens/boundwidgets.h"
#include "screens/garage/garagestate.h"
#include "ui/widgets/scrollingselect.h"
#include "ui/widgets/spinbox.h"

// One parameter of the player's setup. The second text is its value in the setup that is compared with.
class Options_GarageSpinBox : public Options_SpinBox {
  public:
    explicit Options_GarageSpinBox(SetupParameter bound) : parameter(bound) {}

    void Initialize() override;
    void Update() override;
    void Step(bool up) override;

  private:
    void StepCompound(int direction);
    void RefreshText();

    SetupParameter parameter;
};

// One of the four sliders that set up the whole car at once.
class Options_SBBasicGarageSlider : public Options_SBSlider {
  public:
    explicit Options_SBBasicGarageSlider(GarageSetup::Slider which) : Options_SBSlider(0, 1), slider(which) {}

    void Initialize() override;
    void UpdateSlider() override;
    SliderValue GetValuePointer() override { return &value; }
    int OnMousePress() override;
    int OnClick() override;
    bool OnKeys(KeyCodes keys) override;

  private:
    GarageSetup::Slider slider;
    float value = 0.5f;
    bool held = false;
};
