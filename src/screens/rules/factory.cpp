// The widgets of a weekend's rules, difficulty and sessions.
#include "game/settings/plrfile.h"
#include "screens/rules/difficultysliders.h"
#include "screens/rules/racesettings.h"
#include "screens/rules/sessionswitches.h"
#include "screens/widgetfactory.h"

namespace {

using std::make_unique;
using Texts = std::initializer_list<std::string_view>;
using PresetBox = Options_PresetSpinBox;

// Holds the types that stand alone; those that come in runs are handled in CreateRulesWidget
// before this table is searched. The makers read playerFile when a widget is made, not when the
// table is built.
constexpr WidgetMaker table[] = {
    {APP_SpinBox_GameOpt_BasicRules,
     []() -> NewWidget {
         return make_unique<PresetBox>(playerFile->basicRules, PresetBox::rules,
                                       Texts{"Custom", "Casual", "Strict"});
     }},
    {APP_SpinBox_GameOpt_Difficulty,
     []() -> NewWidget {
         return make_unique<PresetBox>(
             playerFile->difficulty, PresetBox::difficulty,
             Texts{"Custom", "Beginner", "Novice", "Intermediate", "Professional", "Veteran"});
     }},
    {APP_Slider_GameOpt_AIDriverAggression, MakeGizmo<Options_AIAggressionSlider>},
    {APP_Picture_Session_Practice1Active,
     MakeGizmo<Options_Picture_Active_Session, WeekendSession::practice1>},
    {APP_Picture_Session_QualifyActive,
     MakeGizmo<Options_Picture_Active_Session, WeekendSession::qualifying>},
    {APP_Picture_Session_RaceActive, MakeGizmo<Options_Picture_Active_Session, WeekendSession::race>}};

}  // namespace

NewWidget CreateRulesWidget(WidgetType type) {
    // Three types follow each other: of a weekend, of a season and of a network game.
    const auto settingsFrom = [&](WidgetType first) -> GameModeSettings& {
        // The distance from the first type picks the mode, so the third type of a run gets the
        // mode two after grandPrixMode. Both enumerations must keep this order. The sliders keep
        // pointers into these settings, so playerFile has to outlive them.
        return playerFile->mode[size_t(grandPrixMode + int(type - first))];
    };
    // The row found is static, so the widget can hold a reference to it.
    if (const auto* kind = Options_RaceSettingSpinBox::FindKind(type))
        return make_unique<Options_RaceSettingSpinBox>(type, *kind);
    // The range tests rely on the order of WidgetType: a type inserted into a run would get a
    // slider too and shift the modes behind it.
    if (IsBetween(type, APP_Slider_GameOpt_AIDriverStrength, APP_Slider_GameOpt_MP_AIDriverStrength))
        return make_unique<Options_AIDriverStrengthSlider>(type,
                                                           settingsFrom(APP_Slider_GameOpt_AIDriverStrength));
    if (IsBetween(type, APP_Slider_GameOpt_DamageMultiplier, APP_Slider_GameOpt_MP_DamageMultiplier))
        return make_unique<Options_DamageMultiplierSlider>(type,
                                                           settingsFrom(APP_Slider_GameOpt_DamageMultiplier));
    // The distance from the first check box is used as the session itself, so the boxes must be
    // declared in the order of WeekendSession.
    if (IsBetween(type, APP_CheckBox_RunPractice1, APP_CheckBox_RunRace1))
        return make_unique<Options_SBSessionCheckBox>(WeekendSession(type - APP_CheckBox_RunPractice1));
    return MakeFromTable(table, type);
}
