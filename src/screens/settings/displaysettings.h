// The spin boxes of the display that do more than step through their texts.
#pragma once

#include "screens/boundwidgets.h"
#include "screens/settings/settingspinbox.h"

// Its value stands out when the machine was found too slow for it.
class Options_BasicDisplaySpinBox : public Options_PresetSpinBox {
  public:
    Options_BasicDisplaySpinBox();

    void Step(bool up) override;
    void RefreshCaption() override;
};

// All or nothing.
class Options_HUDSpinBox : public Options_SBSpinBox {
  public:
    Options_HUDSpinBox();
    void Step(bool up) override;
};

class Options_ShadowsSpinBox : public Options_SBSpinBox {
  public:
    Options_ShadowsSpinBox();
    void Step(bool up) override;
};

// It steps through the four driving views, and names any that the profile holds.
class Options_StartingViewSpinBox : public Options_SBSpinBox {
  public:
    Options_StartingViewSpinBox();
    void RefreshCaption() override;
};

class Options_FOVSpinBox : public Options_SBSpinBox {
  public:
    Options_FOVSpinBox();
    void Step(bool up) override;
    void RefreshCaption() override;
};

// It offers what the device can do. A finer filter in the profile stays there until an arrow is used.
class Options_TextureFilter : public Options_SBSpinBox {
  public:
    Options_TextureFilter();
    void OnPageEnter() override;
    void RefreshCaption() override;
};

class Options_UnitsSpinBox : public Options_SBSpinBox {
  public:
    Options_UnitsSpinBox();
    void Step(bool up) override;
};

// Any arrangement of mirrors is "On".
class Options_RearviewSpinBox : public Options_SettingSpinBox {
  public:
    void Step(bool up) override;
    void RefreshCaption() override;
};

class Options_VisibleVehiclesSpinBox : public Options_SettingSpinBox {
  public:
    void Step(bool up) override;
    void RefreshCaption() override;
};

// Below this frame rate detail is given up.
class Options_FramerateSpinBox : public Options_SettingSpinBox {
  public:
    void Step(bool up) override;
    void RefreshCaption() override;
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
