// Which of the driving aids a host allows, and which views.
#pragma once

#include "screens/settings/settingspinbox.h"

// How much of a `DrivingAid` is allowed, in words.
[[nodiscard]] std::string_view NameAidLevel(int aid, int32_t level);

// How much of a driving aid the host allows, or which driving view he forces.
class Options_SpinBoxMultiDrivingAidsAllowed : public Options_SBSpinBox {
  public:
    explicit Options_SpinBoxMultiDrivingAidsAllowed(WidgetType widgetType);

    void RefreshCaption() override;
};
