#include "screens/garage/adjustments.h"

#include "game/game.h"
#include "ui/widgets/widgettext.h"

namespace {

// The car's file says what its aerodynamic parts are. None for a parameter whose label is the script's.
const char* FindAeroLabel(int index, uint32_t flags) {
    constexpr uint32_t radiatorSize = 0x02, flipUps = 0x80;
    constexpr const char* front[] = {"FRONT DOWNFORCE", "FRONT WING", "FRONT SPLITTER", "FRONT AIR DAM"};
    constexpr const char* rear[] = {"REAR DOWNFORCE", "REAR WING", "REAR SPOILER", "REAR DOWNFORCE"};
    switch (index) {
        case GarageSetup::LeftFenderFlare:
        case GarageSetup::RightFenderFlare:
            return flags & flipUps ? "FLIP UPS" : "FENDER FLARE";
        case GarageSetup::FW:
            return front[flags >> 3 & 3];
        case GarageSetup::RW:
            return rear[flags >> 5 & 3];
        case GarageSetup::Radiator:
            return flags & radiatorSize ? "RADIATOR SIZE" : "GRILLE TAPE";
        default:
            return nullptr;
    }
}

}  // namespace

// --- one parameter --------------------------------------------------------------------------------

void Options_GarageSpinBox::Initialize() {
    Options_SpinBox::Initialize();
    if (game->IsRunning()) RefreshText();  // before that the setup is of no car
}

void Options_GarageSpinBox::Update() {
    if (focused) garageState.focused = parameter;
    RefreshText();
    Options_SpinBox::Update();
}

void Options_GarageSpinBox::Step(bool up) {
    const auto [wheel, index] = parameter;
    if (!IsSettingFree(wheel, index)) return;
    const int direction = up ? 1 : -1, next = parameter.In(PlayerGarageSetup).chosen + direction;
    if (!parameter.IsGeneral())
        PlayerGarageSetup.SetWheelValue(next, wheel, index);
    else if (index == GarageSetup::FrontTireCompound || index == GarageSetup::RearTireCompound)
        StepCompound(direction);
    else
        PlayerGarageSetup.SetValue(next, index);
    RefreshText();
}

// Steps over the compounds that the rules refuse.
void Options_GarageSpinBox::StepCompound(int direction) {
    GarageParameter& compound = parameter.In(PlayerGarageSetup);
    const int before = compound.chosen;
    for (int choice = before + direction; choice >= 0 && choice < compound.choices; choice += direction) {
        PlayerGarageSetup.SetValue(choice, parameter.index);
        if (compound.chosen == choice) return;
    }
    compound.chosen = before;
}

void Options_GarageSpinBox::RefreshText() {
    GarageSetup& setup = PlayerGarageSetup;
    const auto [wheel, index] = parameter;
    SetDisabled(!IsSettingFree(wheel, index) || !setup.CanChange(wheel, index));
    if (const char* label = parameter.IsGeneral() ? FindAeroLabel(index, setup.GarageDisplayFlags) : nullptr)
        caption1 = Translated(label);
    SetText(parameter.FormatIn(setup));
    secondText = garageState.IsComparing() ? parameter.FormatIn(garageState.comparison) : "--";
}

// --- the four sliders -----------------------------------------------------------------------------

void Options_SBBasicGarageSlider::Initialize() {
    Options_SBSlider::Initialize();
    value = PlayerGarageSetup.sliders[slider];
    caption1.clear();
    if (!PlayerGarageSetup.custom) PlayerGarageSetup.UpdateEstimates();
    strings = {"Custom"};
}

void Options_SBBasicGarageSlider::UpdateSlider() {
    const bool custom = PlayerGarageSetup.custom;
    SetDisabled(IsSetupRestricted());
    SetSliderInput(!custom);
    caption1 = custom ? GetString(0) : "";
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
    if (!std::exchange(held, false) || IsSetupRestricted()) return refused;
    PlayerGarageSetup.SetBasicSlider(slider, value);
    PlayerGarageSetup.UpdateEstimates();
    return handled;
}

bool Options_SBBasicGarageSlider::OnKeys(KeyCodes keys) {
    if (IsSetupRestricted() || !Options_SBSlider::OnKeys(keys)) return false;
    PlayerGarageSetup.SetBasicSlider(slider, value);
    return true;
}
