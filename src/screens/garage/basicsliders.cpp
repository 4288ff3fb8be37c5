// The four sliders that set up a car without its single parameters.
#include "game/game.h"
#include "screens/garage/adjustments.h"

void Options_SBBasicGarageSlider::Initialize() {
    Options_SBSlider::Initialize();
    value = PlayerGarageSetup.sliders[slider];
    caption1.clear();
    // Estimates are made only for a setup that the sliders describe, not for a custom one.
    if (!PlayerGarageSetup.custom) PlayerGarageSetup.UpdateEstimates();
    strings = {"Custom"};
}

void Options_SBBasicGarageSlider::UpdateSlider() {
    const bool custom = PlayerGarageSetup.custom;
    SetDisabled(IsSetupRestricted());
    SetSliderInput(!custom);
    caption1 = custom ? GetString(0) : "";
    // A custom setup has no slider positions, so the thumb rests in the middle. While the thumb is
    // held, the value is not read back from the setup, which would pull it away from the mouse.
    if (custom)
        value = 0.5f;
    else if (!held)
        value = PlayerGarageSetup.sliders[slider];
}

int Options_SBBasicGarageSlider::OnMousePress() {
    if (IsSetupRestricted()) return refused;
    PlayerGarageSetup.SetBasicSlider(slider, value);
    SetSliderInput(true);
    held = true;
    return Options_SBSlider::OnMousePress();
}

int Options_SBBasicGarageSlider::OnClick() {
    // The exchange ends the hold even when the click is then refused, so UpdateSlider can follow
    // the setup again. A click without a press before it changes nothing.
    if (!std::exchange(held, false) || IsSetupRestricted()) return refused;
    PlayerGarageSetup.SetBasicSlider(slider, value);
    PlayerGarageSetup.UpdateEstimates();
    return handled;
}

bool Options_SBBasicGarageSlider::OnKeys(KeyCodes keys) {
    // The setup is written only if the base slider has used the keys.
    if (IsSetupRestricted() || !Options_SBSlider::OnKeys(keys)) return false;
    PlayerGarageSetup.SetBasicSlider(slider, value);
    return true;
}
