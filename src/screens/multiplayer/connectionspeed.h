// The spin boxes that tell how fast the player's connection is.
#pragma once

#include "screens/settings/settingspinbox.h"

[[nodiscard]] std::string FormatDataRate(int32_t kbps);

class Options_MultConnectSpinBox : public Options_SBSpinBox {
  public:
    Options_MultConnectSpinBox();

    void Step(bool up) override;  // also sets the upload and download rates of the connection
};

class Options_MultThroughputSpinBox : public Options_SettingSpinBox {
  public:
    explicit Options_MultThroughputSpinBox(PFLong& entry) : kbps(entry) {}

    void Step(bool up) override;
    void RefreshCaption() override { SetText(FormatDataRate(kbps)); }

  private:
    PFLong& kbps;
};
