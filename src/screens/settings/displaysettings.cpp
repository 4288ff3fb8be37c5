/*
 * Changes display settings of the profile and carries each change to whatever depends on it, such
 * as shaders, HUD parts, the mirror or the garage's texts. A step first settles the new value, and
 * only then do the side effects read it. Boxes built on `Options_SettingSpinBox` store through
 * `SetClamped` and call `LeavePreset` themselves. Captions are made apart from the values, so a
 * text can differ from what the profile holds.
 */
#include "screens/settings/displaysettings.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "camera/attachedcameramanager.h"
#include "camera/cameramanager.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "render/renderdevice.h"
#include "screens/garage/garagestate.h"
#include "vehicledata/setup/garagesetup.h"
#include "world/vidman.h"

namespace {

constexpr float widestYaw = 0.8f;
// The range from -0.8 to 0.8 in 40 steps gives 0.04 a step, five percent of the widest yaw. The
// number must be even, or the middle would not be a step.
constexpr int yawSteps = 40;

}  // namespace

// --- the preset -----------------------------------------------------------------------------------

Options_BasicDisplaySpinBox::Options_BasicDisplaySpinBox()
    : Options_PresetSpinBox(playerFile->basicDisplay, display,
                            {"Custom", "Basic", "Normal", "High", "Ultra ", "Auto"}) {}

void Options_BasicDisplaySpinBox::Step(bool up) {
    // A preset may change the shadows along with other settings, so the old value is kept to mark
    // the shaders for purging only when it did.
    const int32_t shadows = playerFile->shadows;
    Options_PresetSpinBox::Step(up);
    if (playerFile->shadows != shadows) vidMan->shaderPurgePending = true;
}

void Options_BasicDisplaySpinBox::RefreshCaption() {
    constexpr int plainFont = 1, warningFont = 3;
    // With `level` 3, an `ObjDetail` of 1 gives the warning font and 2 the plain one.
    valueFont = config->ObjDetail < level - 1 ? warningFont : plainFont;
    Options_PresetSpinBox::RefreshCaption();
}

// --- single settings ------------------------------------------------------------------------------

Options_HUDSpinBox::Options_HUDSpinBox()
    : Options_SBSpinBox(APP_SpinBox_GameOpt_HUD, playerFile->hud.current, {0, 7, wraps, 7, 7},
                        {"Off", "On", "On", "On", "On", "On", "On", "On"}) {}

void Options_HUDSpinBox::Step(bool up) {
    Options_SBSpinBox::Step(up);
    // The range steps by 7, between 0 and 7. At 7 the three parts are set to 1, at anything else
    // to 0.
    for (PFLong* element : {&playerFile->hudRaceStats, &playerFile->hudTachometer, &playerFile->hudMFD})
        element->SetClamped(*value == range.maximum);
    ShowChosenHudParts();  // a session may be loaded behind the menus
}

Options_ShadowsSpinBox::Options_ShadowsSpinBox()
    : Options_SBSpinBox(APP_SpinBox_GraphOpt_Shadows, playerFile->shadows.current, {0, 4},
                        {"Off", "Low", "Medium", "High", "Max"}) {}

void Options_ShadowsSpinBox::Step(bool up) {
    Options_SBSpinBox::Step(up);
    vidMan->shaderPurgePending = true;
}

Options_StartingViewSpinBox::Options_StartingViewSpinBox()
    : Options_SBSpinBox(APP_SpinBox_GraphOpt_StartingView, playerFile->startingView.current, {0, 3, wraps},
                        {"TV Cockpit", "Cockpit", "Nose", "Swingman", "Trackside"}) {}

void Options_StartingViewSpinBox::RefreshCaption() {
    // The size is cast to int because an unsigned difference would never be below zero. Five views
    // have names, so a value of 4 gives -1 and "Trackside", while 7 gives 2 and "Onboard #002".
    const int onboard = *value - int(strings.size());
    SetText(onboard < 0 ? TranslateText(GetString(*value))
                        : FormatText("%s #%.3i", TranslateText("Onboard").c_str(), onboard));
}

Options_FOVSpinBox::Options_FOVSpinBox()
    : Options_SBSpinBox(
          APP_SpinBox_GraphOpt_FOV, playerFile->verticalFOVDegrees.current,
          {playerFile->verticalFOVDegrees.minimum, playerFile->verticalFOVDegrees.maximum, wraps}) {}

// Angles between the default and the smallest useful one are left out: one would see a piece of a wall and no
// road.
void Options_FOVSpinBox::Step(bool up) {
    constexpr int32_t smallestOfUse = 35;  // degrees
    Options_SBSpinBox::Step(up);
    // The direction decides which way the gap is crossed: going up from the minimum lands on 35,
    // going down from 35 lands on the minimum.
    if (*value > range.minimum && *value < smallestOfUse) *value = up ? smallestOfUse : range.minimum;
}

void Options_FOVSpinBox::RefreshCaption() {
    // The lowest value stands for the default and is not shown as an angle.
    SetText(*value == range.minimum ? "Default" : std::to_string(*value));
}

Options_TextureFilter::Options_TextureFilter()
    : Options_SBSpinBox(APP_SpinBox_GraphOpt_TextureFilter, playerFile->textureFilter.current, {0, 5},
                        {"Bilinear", "Trilinear", "X2 Anisotropic", "X4 Anisotropic", "X8 Anisotropic",
                         "X16 Anisotropic"}) {}

void Options_TextureFilter::OnPageEnter() {
    Options_SBSpinBox::OnPageEnter();
    const auto samples =
        unsigned(renderDevice->CanFilterAnisotropic() ? renderDevice->GetMaxAnisotropy() : 0);
    // Only 2, 4, 8 and 16 samples have a text. Their bit width is the position of that text: 2
    // gives 2, "X2 Anisotropic", and 16 gives 5. Any other number, 12 for instance, leaves just
    // position 0.
    const bool offered = samples >= 2 && samples <= 16 && std::has_single_bit(samples);
    range.maximum = offered ? int32_t(std::bit_width(samples)) : 0;
}

// Limits the text and not the value: 5 in the profile with a maximum of 3 reads "X4 Anisotropic".
void Options_TextureFilter::RefreshCaption() { SetText(GetString(std::min(*value, range.maximum))); }

Options_UnitsSpinBox::Options_UnitsSpinBox()
    : Options_SBSpinBox(APP_SpinBox_GameOpt_Units, playerFile->measurementUnits.current, {0, 1, wraps},
                        {"Metric", "Imperial"}) {}

void Options_UnitsSpinBox::Step(bool up) {
    Options_SBSpinBox::Step(up);
    // The setup held for comparison is changed too, so that both show the same units. The flag and
    // the unit texts are set before the values are formatted anew.
    for (GarageSetup* const setup : {&PlayerGarageSetup, &garageState.comparison}) {
        setup->imperialUnits = *value == 1;
        setup->SetUnitTexts();
        setup->FormatAllValues();
    }
}

void Options_RearviewSpinBox::Step(bool) {
    LeavePreset(APP_SpinBox_GraphOpt_Rearveiw);
    // Both arrows do the same: 0 becomes 1, and any other arrangement becomes 0.
    playerFile->rearview.SetClamped(playerFile->rearview == 0);
    // The profile is changed in any case, but there is a mirror to update only while the game runs
    // with an attached camera manager.
    if (game->IsRunning() && cameraManager->attached) cameraManager->attached->mirror.SetMirrorMode();
}

void Options_RearviewSpinBox::RefreshCaption() { SetText(playerFile->rearview != 0 ? "On" : "Off"); }

void Options_VisibleVehiclesSpinBox::Step(bool up) {
    // Stops at the limits of the setting instead of wrapping.
    playerFile->maxVisibleVehicles.SetClamped(playerFile->maxVisibleVehicles + (up ? 1 : -1));
    LeavePreset(APP_SpinBox_GraphOpt_VisibleVehicles);
}

void Options_VisibleVehiclesSpinBox::RefreshCaption() { SetNumber(playerFile->maxVisibleVehicles); }

void Options_FramerateSpinBox::Step(bool up) {
    constexpr SpinRange rates{15, 150};
    PFLong& rate = playerFile->autoDetailFramerate;
    // 0 means off and lies outside the range of 15 to 150, so a step down from 15 or less is
    // handled apart from `Next`.
    rate.SetClamped(!up && rate <= rates.minimum ? 0 : rates.Next(rate, up));
    LeavePreset(APP_SpinBox_GraphOpt_MinFramerate);
}

void Options_FramerateSpinBox::RefreshCaption() {
    const int32_t rate = playerFile->autoDetailFramerate;
    SetText(rate == 0 ? "Off" : std::to_string(rate));
}

Options_ExaggerateYawSlider::Options_ExaggerateYawSlider()
    : Options_HPercentSlider(playerFile->exaggerateYaw.current, -widestYaw, widestYaw) {}

int Options_ExaggerateYawSlider::GetNearestStep() const {
    // Counts from the middle, -20 to 20. A share of 0.63 gives 25.2, rounded to 25, and so step 5;
    // that is a setting of 0.8 * 10 / 40 = 0.2 and a caption of 25 percent.
    return std::clamp(int(std::lround(GetShare() * yawSteps)), 0, yawSteps) - yawSteps / 2;
}

void Options_ExaggerateYawSlider::OnThumbMoved() {
    Options_HPercentSlider::OnThumbMoved();
    // Replaces what the base class made of the thumb's position by the nearest step, so that the
    // setting agrees with the caption.
    setting = widestYaw * float(2 * GetNearestStep()) / yawSteps;
}

void Options_ExaggerateYawSlider::UpdateSlider() {
    caption1 = FormatPercent(float(2 * GetNearestStep()) / yawSteps);
}
