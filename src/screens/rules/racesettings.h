// The spin boxes that shape a race weekend before it starts: the field, times and lengths.
#pragma once

#include "screens/settings/settingspinbox.h"

// A setting with its own way to step and to read.
class Options_RaceSettingSpinBox : public Options_SettingSpinBox {
  public:
    struct Kind;                                   // a row of the table in racesettings.cpp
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
