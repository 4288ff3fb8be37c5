/*
 * Changes one parameter of the shared PlayerGarageSetup per spin box and shows it beside the setup
 * that is compared with. A step goes to the setup's setter for wheels or for general values, or to
 * the search for a permitted compound, and the text is then read back from the setup. Each update
 * reads it again, so changes made by other widgets show as well.
 */
#include "screens/garage/adjustments.h"

#include "foundation/text.h"
#include "game/game.h"
#include "screens/garage/aerolabels.h"

namespace {

// The parts of the left and the right side have the same name.
std::string DescribeSide(int parameter) {
    if (parameter == GarageSetup::LeftFenderFlare) return " (" + TranslateText("left") + ')';
    if (parameter == GarageSetup::RightFenderFlare) return " (" + TranslateText("right") + ')';
    return {};
}

}  // namespace

void Options_GarageSpinBox::Initialize() {
    Options_SpinBox::Initialize();
    if (game->IsRunning()) RefreshText();  // outside a session the setup belongs to no car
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
    // This is a reference into the setup, so it shows what SetValue really chose.
    GarageParameter& compound = parameter.In(PlayerGarageSetup);
    const int before = compound.chosen;
    // If 1 is chosen and 2 is refused, a step up goes on to try 3. The search ends at the first or
    // last choice and does not wrap.
    for (int choice = before + direction; choice >= 0 && choice < compound.choices; choice += direction) {
        PlayerGarageSetup.SetValue(choice, parameter.index);
        if (compound.chosen == choice) return;
    }
    // Nothing was accepted, so whatever the refused attempts left is undone.
    compound.chosen = before;
}

void Options_GarageSpinBox::RefreshText() {
    GarageSetup& setup = PlayerGarageSetup;
    const auto [wheel, index] = parameter;
    SetDisabled(!IsSettingFree(wheel, index) || !setup.CanChange(wheel, index));
    // Without a label for the parameter, caption1 stays as it is.
    if (const char* label = parameter.IsGeneral() ? FindAeroLabel(index, setup.GarageDisplayFlags) : nullptr)
        caption1 = std::string(Translated(label)) + DescribeSide(index);
    SetText(parameter.FormatIn(setup));
    secondText = garageState.IsComparing() ? parameter.FormatIn(garageState.comparison) : "--";
}
