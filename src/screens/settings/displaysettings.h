// The spin boxes of the display that do more than step through their texts.
#pragma once

#include "screens/boundwidgets.h"
#include "screens/settings/settingspinbox.h"

// The display's preset. It is in another font when the machine was found too slow for it.
class Options_BasicDisplaySpinBox : public Options_PresetSpinBox {
  public:
    Options_BasicDisplaySpinBox();

    void Step(bool up) override;
    void RefreshCaption() override;
};

// Switches the whole HUD on or off.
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

// Steps through the four driving views, but names any view that the profile holds.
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

// Offers the filters that the device can use. A finer one in the profile stays there until an arrow is used.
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

// Shows "On" for any arrangement of mirrors.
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

// The frame rate below which the program gives up detail.
class Options_FramerateSpinBox : public Options_SettingSpinBox {
  public:
    void Step(bool up) override;
    void RefreshCaption() override;
};

// How much the driver's view turns when the car drifts, from "-100%" to "100%" in steps of five.
class Options_ExaggerateYawSlider : public Options_HPercentSlider {
  public:
    Options_ExaggerateYawSlider();

    void OnThumbMoved() override;
    void UpdateSlider() override;

  private:
    int GetNearestStep() const;
};
