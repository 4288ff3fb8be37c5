// The spin boxes that edit one setting in place, and what the widgets of settings share. The functions of the
// presets are in presetspinbox.cpp.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

#include "game/settings/settings.h"
#include "screens/widgettype.h"
#include "ui/widgets/spinbox.h"

class PlayerFile;
class Preset;
struct GameModeSettings;
struct ProfileSettings;

// The values that a spin box steps through.
struct SpinRange {
    int32_t minimum = 0, maximum = 0;
    bool wrap = false;  // the step past one end leads to the other
    int32_t stepUp = 1, stepDown = 1;

    [[nodiscard]] int32_t Next(int32_t value, bool up) const;
};
inline constexpr bool wraps = true;  // for `SpinRange::wrap`

// Asks for its text in every frame, since presets and other widgets change the same settings.
class Options_SettingSpinBox : public Options_SpinBox {
  public:
    explicit Options_SettingSpinBox(int mode = leftPlace) : Options_SpinBox(mode) {}

    void UpdateInput() override { RefreshCaption(); }
    virtual void RefreshCaption() = 0;

  protected:
    void AddStrings(std::initializer_list<std::string_view> texts);
};

// Shows the string at the value's position. The spin box's type tells which box of the page it joins, and
// which preset a step turns into "Custom".
class Options_SBSpinBox : public Options_SettingSpinBox {
  public:
    // The setting must outlive the spin box.
    Options_SBSpinBox(WidgetType widgetType, int32_t& setting, const SpinRange& values,
                      std::initializer_list<std::string_view> texts = {});

    void Initialize() override;
    void Step(bool up) override;
    void RefreshCaption() override;  // a value outside the range becomes the nearest end

    const WidgetType type;
    int32_t* value;
    SpinRange range;
};

// A spin box for a yes-or-no setting, which either arrow turns over.
class Options_BoolSpinBox : public Options_SettingSpinBox {
  public:
    Options_BoolSpinBox(WidgetType widgetType, bool& boundSetting, std::string_view off = "No",
                        std::string_view on = "Yes");

    void Initialize() override;
    void Step(bool up) override;
    void RefreshCaption() override { SetText(GetString(setting)); }

  protected:
    const WidgetType type;
    bool& setting;
};

// For a setting of whichever game mode is chosen.
class Options_ModeBoundSpinBox : public Options_SBSpinBox {
  public:
    Options_ModeBoundSpinBox(WidgetType widgetType, PFLong GameModeSettings::*setting,
                             const SpinRange& values, std::initializer_list<std::string_view> texts);

    void RefreshCaption() override;

  private:
    PFLong GameModeSettings::*const entry;
};

// Each step sets many settings at once. The first text, "Custom", shows when one of them was changed in
// another way; no step leads to it.
class Options_PresetSpinBox : public Options_SettingSpinBox {
  public:
    struct Kind {
        Preset (*describe)(ProfileSettings&, int level);
        void (*apply)(PlayerFile&);
    };
    static const Kind rules, difficulty, display;

    Options_PresetSpinBox(PFLong& entry, const Kind& presetKind,
                          std::initializer_list<std::string_view> texts)
        : level(entry), kind(presetKind) {
        AddStrings(texts);
    }

    void Initialize() override;
    void UpdateInput() override;
    void Step(bool up) override;
    void RefreshCaption() override { SetText(GetString(level)); }

  protected:
    PFLong& level;

  private:
    void Reconcile();

    const Kind& kind;
};

// The settings of the chosen game mode, as the menus edit them. A session begins with a copy of them.
[[nodiscard]] GameModeSettings& GetChosenModeSettings();
// Moves a widget into the boxes that collect its type, where one stands before it on its page.
void JoinSettingsBoxes(Options_BaseGizmo& widget, WidgetType type);
// A setting of this type was changed by hand: its preset, if it has one, becomes "Custom".
void LeavePreset(WidgetType type);
