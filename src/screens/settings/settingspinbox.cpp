#include "screens/settings/settingspinbox.h"

#include <algorithm>

#include "game/settings/plrfile.h"
#include "world/vidman.h"

GameModeSettings& GetChosenModeSettings() { return playerFile->mode[size_t(playerFile->GetGameMode())]; }

int32_t SpinRange::Next(int32_t value, bool up) const {
    const int64_t next = int64_t(value) + (up ? stepUp : -stepDown);
    if (next < minimum) return wrap && !up ? maximum : minimum;
    if (next > maximum) return wrap && up ? minimum : maximum;
    return int32_t(next);
}

void Options_SettingSpinBox::AddStrings(std::initializer_list<std::string_view> texts) {
    for (const std::string_view valueText : texts) AddString(valueText);
}

Options_SBSpinBox::Options_SBSpinBox(WidgetType widgetType, int32_t& setting, const SpinRange& values,
                                     std::initializer_list<std::string_view> texts)
    : type(widgetType), value(&setting), range(values) {
    AddStrings(texts);
}

void Options_SBSpinBox::Initialize() {
    JoinSettingsBoxes(*this, type);
    Options_SpinBox::Initialize();
}

void Options_SBSpinBox::Step(bool up) {
    *value = range.Next(*value, up);
    LeavePreset(type);
    RefreshCaption();
}

void Options_SBSpinBox::RefreshCaption() {
    constexpr size_t longestCaption = 62;
    *value = std::max(std::min(*value, range.maximum), range.minimum);
    SetText(GetString(*value).substr(0, longestCaption));
}

Options_BoolSpinBox::Options_BoolSpinBox(WidgetType widgetType, bool& boundSetting, std::string_view off,
                                         std::string_view on)
    : type(widgetType), setting(boundSetting) {
    AddStrings({off, on});
}

void Options_BoolSpinBox::Initialize() {
    JoinSettingsBoxes(*this, type);
    Options_SpinBox::Initialize();
}

void Options_BoolSpinBox::Step(bool) {
    setting = !setting;
    LeavePreset(type);
    if (type == APP_SpinBox_GraphOpt_ShadowBlur || type == APP_SpinBox_GameOpt_Road_Reflections ||
        type == APP_SpinBox_GameOpt_Wind_And_Crowd_Motion)
        vidMan->shaderPurgePending = true;
}

Options_ModeBoundSpinBox::Options_ModeBoundSpinBox(WidgetType widgetType, PFLong GameModeSettings::*setting,
                                                   const SpinRange& values,
                                                   std::initializer_list<std::string_view> texts)
    : Options_SBSpinBox(widgetType, (GetChosenModeSettings().*setting).current, values, texts),
      entry(setting) {}

void Options_ModeBoundSpinBox::RefreshCaption() {
    value = &(GetChosenModeSettings().*entry).current;
    Options_SBSpinBox::RefreshCaption();
}
