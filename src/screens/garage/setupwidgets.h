// The widgets that change the player's setup, and those that tell about it.
#pragma once

#include "screens/boundwidgets.h"
#include "screens/garage/garagestate.h"
#include "screens/widgettype.h"
#include "ui/widgets/checkbox.h"
#include "ui/widgets/scrollingselect.h"
#include "ui/widgets/spinbox.h"
#include "ui/widgets/text.h"

// Its second text is the value of the setup that is compared with.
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

// One of the four that set up the whole car at once.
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

// A tyre as it was when the car last left the track.
class Options_GarageDataDisplay : public Options_ScrollingSelect {
  public:
    enum Reading { leftTread, middleTread, rightTread, wholeTread, pressure };
    Options_GarageDataDisplay(int ofWheel, Reading shown) : wheel(ofWheel), reading(shown) {}

    void OnPageEnter() override { Update(); }
    void Update() override;

  private:
    std::vector<std::string> FormatRows() const;

    int wheel;
    Reading reading;
};

class Options_TextValueGarageStatsHeader : public Options_Text {
  public:
    explicit Options_TextValueGarageStatsHeader(size_t which) : estimate(which) {}
    void Update() override { SetText(PlayerGarageSetup.estimateLabels[estimate]); }

  private:
    size_t estimate;
};

class Options_TextValueGarageStatsData : public Options_Text {
  public:
    explicit Options_TextValueGarageStatsData(size_t which) : estimate(which) {}
    void OnPageEnter() override { PlayerGarageSetup.UpdateEstimates(); }
    void Update() override { SetText(PlayerGarageSetup.estimates[estimate]); }

  private:
    size_t estimate;
};

[[nodiscard]] std::string DescribeFavoriteSetup();
[[nodiscard]] std::string DescribeCurrentSetup();

// It is there only while no session is loaded.
class Options_OnlySetupPhaseButton : public Options_ClickButton {
  public:
    void OnPageEnter() override;
    void UpdateButton() override;
};

class Options_ButtonGarageNavigateBackToMonitor : public Options_ClickButton {
  public:
    int OnClick() override;
};
