// Which of the driving aids a host allows, and which views.
#pragma once

#include "screens/settings/settingspinbox.h"

// How much of a `DrivingAid` is allowed, in words.
[[nodiscard]] std::string_view NameAidLevel(int aid, int32_t level);

// For one of the aids that have such a spin box, or for the forced driving view.
class Options_SpinBoxMultiDrivingAidsAllowed : public Options_SBSpinBox {
  public:
    explicit Options_SpinBoxMultiDrivingAidsAllowed(WidgetType widgetType);

    void RefreshCaption() override;
};
