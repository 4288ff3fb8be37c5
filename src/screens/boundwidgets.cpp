#include "screens/boundwidgets.h"

#include "foundation/text.h"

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
