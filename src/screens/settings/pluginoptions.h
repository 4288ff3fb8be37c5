// An option of a plug-in. The section of the profile's "CustomPluginOptions.ini" that has the widget's name
// gives its values, and keeps the choice for the plug-in to read.
#pragma once

#include <string>
#include <vector>

#include "screens/settings/settingspinbox.h"

class ConfigLine;

class Options_CustomPluginSpinBox : public Options_SettingSpinBox {
  public:
    void OnPageEnter() override;
    void Apply() override;
    void Step(bool up) override;
    void RefreshCaption() override;

  private:
    void LoadDefinition();
    void ReadKey(const ConfigLine& line);
    void ReadLabel(std::string_view line);
    [[nodiscard]] bool SaveSetting() const;

    bool dirty = false, wrapAround = false;
    int32_t count = 1, index = 0;
    // The numbers that the values stand for. They are shown for values without a label.
    double startValue = 1, increment = 1;
    int32_t decimals = 0;
    std::string prefix, postfix;
    std::vector<std::string> labels;
};
