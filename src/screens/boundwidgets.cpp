#include "screens/boundwidgets.h"

#include "foundation/text.h"

#include <cmath>

void Options_SBSlider::UpdateSlider() {
    const SliderValue value = GetValuePointer();
    caption1 = value ? FormatText("%d%%", int(value.Get() * 100 + 0.5f)) : "";
}

void Options_SettingToggle::SyncState() {
    value = setting;
    Options_ToggleButton::SyncState();
}

int Options_SettingToggle::OnPress() {
    setting = value != 0;
    return handled;
}

int Options_SettingCheckBox::OnPress() {
    setting = !setting;
    UpdateCheckBox();
    return handled;
}

std::string FormatPercent(float share) { return FormatText("%d%%", int(std::lround(share * 100))); }

void Options_HPercentSlider::UpdateSlider() { caption1 = FormatPercent(GetShare()); }
