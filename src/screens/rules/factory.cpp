// The widgets of a weekend's rules, difficulty and sessions.
#include "game/settings/plrfile.h"
#include "screens/rules/difficultysliders.h"
#include "screens/rules/racesettings.h"
#include "screens/rules/sessionswitches.h"
#include "screens/widgetfactory.h"

NewWidget CreateRulesWidget(WidgetType type) {
    using std::make_unique;
    using Texts = std::initializer_list<std::string_view>;
    // Three types follow each other: of a weekend, of a season and of a network game.
    const auto settingsFrom = [&](WidgetType first) -> GameModeSettings& {
        return playerFile->mode[size_t(grandPrixMode + int(type - first))];
    };
    if (const auto* kind = Options_RaceSettingSpinBox::FindKind(type))
        return make_unique<Options_RaceSettingSpinBox>(type, *kind);
    if (IsBetween(type, APP_Slider_GameOpt_AIDriverStrength, APP_Slider_GameOpt_MP_AIDriverStrength))
        return make_unique<Options_AIDriverStrengthSlider>(type,
                                                           settingsFrom(APP_Slider_GameOpt_AIDriverStrength));
    if (IsBetween(type, APP_Slider_GameOpt_DamageMultiplier, APP_Slider_GameOpt_MP_DamageMultiplier))
        return make_unique<Options_DifficultySlider>(
            type, &settingsFrom(APP_Slider_GameOpt_DamageMultiplier).damageMultiplier.current, 0, 100);
    if (IsBetween(type, APP_CheckBox_RunPractice1, APP_CheckBox_RunRace1))
        return make_unique<Options_SBSessionCheckBox>(WeekendSession(type - APP_CheckBox_RunPractice1));
    switch (type) {
        case APP_SpinBox_GameOpt_BasicRules:
            return make_unique<Options_PresetSpinBox>(playerFile->basicRules, Options_PresetSpinBox::rules,
                                                      Texts{"Custom", "Casual", "Strict"});
        case APP_SpinBox_GameOpt_Difficulty:
            return make_unique<Options_PresetSpinBox>(
                playerFile->difficulty, Options_PresetSpinBox::difficulty,
                Texts{"Custom", "Beginner", "Novice", "Intermediate", "Professional", "Veteran"});
        case APP_Slider_GameOpt_AIDriverAggression:
            return make_unique<Options_AIAggressionSlider>();
        case APP_Picture_Session_Practice1Active:
            return make_unique<Options_Picture_Active_Session>(WeekendSession::practice1);
        case APP_Picture_Session_QualifyActive:
            return make_unique<Options_Picture_Active_Session>(WeekendSession::qualifying);
        case APP_Picture_Session_RaceActive:
            return make_unique<Options_Picture_Active_Session>(WeekendSession::race);
        default:
            return nullptr;
    }
}
