// The spin boxes and check boxes of Multiplayer.ini: which servers are listed, how this player joins, and
// what he allows as a host.
#pragma once

#include <vector>

#include "screens/settings/sbspinbox.h"
#include "ui/widgets/checkbox.h"

inline constexpr int32_t localServers = 0, internetServers = 1;  // "Multiplayer Enum Type"

[[nodiscard]] std::string FormatDataRate(int32_t kbps);
// How much of a `DrivingAid` is allowed, in words.
[[nodiscard]] std::string_view NameAidLevel(int aid, int32_t level);

// --- the list of servers ---

// A part of the question to the matchmaker. The setting holds the key of the label that shows.
class Options_ServerFilterSpinBox : public Options_SettingSpinBox {
  public:
    struct Entry {
        std::string_view label, key = {};
    };
    Options_ServerFilterSpinBox(PFString* entry, std::vector<Entry> choices);  // it need have no setting

    void Step(bool up) override;
    void RefreshCaption() override { SetText(entries[shown].label); }

  private:
    void Choose(size_t index);

    PFString* const setting;
    const std::vector<Entry> entries;
    size_t shown = 0;
};

class Options_SpinBoxMultiGameSpectate : public Options_BoolSpinBox {
  public:
    Options_SpinBoxMultiGameSpectate();

    void UpdateInput() override;  // off where the selected server admits only drivers
};

class Options_LocalGameCheckBox : public Options_CheckBox {
  public:
    int OnPress() override;
    void UpdateCheckBox() override;
};

// --- the connection ---

class Options_MultConnectSpinBox : public Options_SBSpinBox {
  public:
    Options_MultConnectSpinBox();

    void Step(bool up) override;  // sets both rates
};

class Options_MultThroughputSpinBox : public Options_SettingSpinBox {
  public:
    explicit Options_MultThroughputSpinBox(PFLong& entry) : kbps(entry) {}

    void Step(bool up) override;
    void RefreshCaption() override { SetText(FormatDataRate(kbps)); }

  private:
    PFLong& kbps;
};

// --- a host ---

// For one of the aids that have such a spin box, or for the forced driving view.
class Options_SpinBoxMultiDrivingAidsAllowed : public Options_SBSpinBox {
  public:
    explicit Options_SpinBoxMultiDrivingAidsAllowed(WidgetType widgetType);

    void RefreshCaption() override;
};

class Options_SpinBoxMultiGameAnnounce : public Options_BoolSpinBox {
  public:
    Options_SpinBoxMultiGameAnnounce();

    void Step(bool up) override;
};
