/*
 * Ties sliders to the player's difficulty settings. The common base leaves the difficulty preset
 * on a press and writes the percentage caption. The strength and damage sliders edit the stored
 * settings of one game mode and, on each move, may copy the value into the settings in use. The
 * aggression slider draws a mark over itself instead.
 */
#include "screens/rules/difficultysliders.h"

#include "content/career/seasonoffers.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "screens/settings/settingspinbox.h"
#include "ui/drawing/drawing.h"

void Options_DifficultySlider::Initialize() {
    Options_HSliderBar::Initialize();
    JoinSettingsBoxes(*this, type);
}

int Options_DifficultySlider::OnPress() {
    LeavePreset(type);
    return handled;
}

void Options_DifficultySlider::UpdateSlider() {
    // An integer setting already holds percent. A real one is a share and is rounded, so 0.456
    // shows as 46%.
    caption1 = FormatText("%d%%", setting.integer ? *setting.integer : int(*setting.real * 100 + 0.5f));
}

Options_AIDriverStrengthSlider::Options_AIDriverStrengthSlider(WidgetType widgetType,
                                                               GameModeSettings& settings)
    : Options_DifficultySlider(widgetType, &settings.aiDriverStrength.current, 70, 120),
      mode(settings.mode) {}

void Options_AIDriverStrengthSlider::OnThumbMoved() {
    Options_DifficultySlider::OnThumbMoved();
    // Follows the base class's handling of the move, so that the copy takes the setting as it
    // stands afterwards.
    if (playerFile->GetGameMode() == mode)
        playerFile->Current().aiDriverStrength.SetClamped(*setting.integer);
}

Options_DamageMultiplierSlider::Options_DamageMultiplierSlider(WidgetType widgetType,
                                                               GameModeSettings& settings)
    : Options_DifficultySlider(widgetType, &settings.damageMultiplier.current, 0, 100), mode(settings.mode) {}

void Options_DamageMultiplierSlider::OnThumbMoved() {
    Options_DifficultySlider::OnThumbMoved();
    if (playerFile->GetGameMode() == mode && !IsNetworkGame())
        playerFile->Current().damageMultiplier.SetClamped(*setting.integer);
}

Options_AIAggressionSlider::Options_AIAggressionSlider()
    : Options_DifficultySlider(APP_Slider_GameOpt_AIDriverAggression, &playerFile->aiAggression.current, 0,
                               1) {}

// Looks the mark up again, since the series may have changed since the menus were built.
void Options_AIAggressionSlider::OnPageEnter() {
    Options_DifficultySlider::OnPageEnter();
    // The fallback of -1 lies below the slider's minimum of 0, so Draw then leaves the mark out.
    recommended = GetSeasonNumber("RecommendedAIAggression", -1);
}

void Options_AIAggressionSlider::Draw() {
    constexpr uint32_t yellow = 0xFFFF00;
    constexpr int markWidth = 5;  // pixels
    Options_DifficultySlider::Draw();
    if (recommended < minValue || recommended > maxValue) return;
    // The value serves directly as a share of the track, since this slider runs from 0 to 1.
    const int x = GetX1() + int(recommended * float(GetTrackLength()));
    // The width is set after the conversion to pixels, so the mark is 5 pixels wide at any
    // resolution.
    FlatRect mark = ToPixels(MenuRect{x, top, x, bottom});
    mark.x -= markWidth / 2;
    mark.width = markWidth;
    FillPixels(mark, yellow);
}
