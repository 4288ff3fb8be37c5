// Which servers the list asks for.
#pragma once

#include <vector>

#include "screens/settings/settingspinbox.h"
#include "ui/widgets/checkbox.h"

// Values of the setting "Multiplayer Enum Type".
inline constexpr int32_t localServers = 0, internetServers = 1;

// A part of the question to the matchmaker. The setting holds the key of the label that shows.
class Options_ServerFilterSpinBox : public Options_SettingSpinBox {
  public:
    struct Entry {
        std::string_view label, key = {};
    };
    Options_ServerFilterSpinBox(PFString* entry, std::vector<Entry> choices);  // `entry` may be null

    void Step(bool up) override;
    void RefreshCaption() override { SetText(entries[shown].label); }

  private:
    void Choose(size_t index);

    PFString* const setting;
    const std::vector<Entry> entries;
    size_t shown = 0;
};

class Options_LocalGameCheckBox : public Options_CheckBox {
  public:
    int OnPress() override;
    void UpdateCheckBox() override;
};
