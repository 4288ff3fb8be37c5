// The spin boxes that shape a race weekend before it starts: presets, the field, times and lengths.
#pragma once

#include "screens/settings/sbspinbox.h"

// The rules' and the difficulty's: what it stands for holds for as long as it is shown.
class Options_RacePresetSpinBox : public Options_PresetSpinBox {
  public:
    Options_RacePresetSpinBox(PFLong& entry, std::initializer_list<std::string_view> texts, void (*applier)())
        : Options_PresetSpinBox(entry, texts), apply(applier) {}

    void UpdateInput() override;

  private:
    void ApplyPreset() override { apply(); }

    void (*const apply)();
};

// A setting with its own way to step and to read.
class Options_RaceSettingSpinBox : public Options_SettingSpinBox {
  public:
    struct Kind;                                   // a row of racesettings.cpp
    static const Kind* FindKind(WidgetType type);  // none for the type of another widget

    Options_RaceSettingSpinBox(WidgetType widgetType, const Kind& itsKind)
        : type(widgetType), kind(itsKind) {}

    void Initialize() override;
    void Step(bool up) override;
    void RefreshCaption() override;

  private:
    GameModeSettings& GetSettings() const;

    const WidgetType type;
    const Kind& kind;
};
