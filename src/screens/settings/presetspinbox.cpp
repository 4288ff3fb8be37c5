// How single settings and the presets, which set many at once, go together; and which box of its page a
// setting's widget joins.
#include <algorithm>

#include "game/settings/plrfile.h"
#include "game/settings/presets.h"
#include "screens/frontend.h"
#include "screens/lists/boxofwidgets.h"
#include "screens/settings/settingspinbox.h"

namespace {

constexpr int32_t custom = 0;  // the level "Custom", which sets nothing

struct TypeRun {
    TypeRun(WidgetType only) : first(only), last(only) {}
    TypeRun(WidgetType from, WidgetType to) : first(from), last(to) {}
    WidgetType first, last;
};

bool IsAmong(WidgetType type, std::initializer_list<TypeRun> runs) {
    return std::ranges::any_of(runs, [&](TypeRun run) { return IsBetween(type, run.first, run.last); });
}

const TypeRun drivingAids{APP_SpinBox_DrivingAid_AntilockBrakes, APP_SpinBox_DrivingAid_ThrottleControl};
const TypeRun difficultySliders{APP_Slider_GameOpt_AIDriverStrength, APP_Slider_GameOpt_MP_DamageMultiplier};
const TypeRun damageSliders{APP_Slider_GameOpt_DamageMultiplier, APP_Slider_GameOpt_MP_DamageMultiplier};
const TypeRun worldDetails{APP_SpinBox_Video_TrackDetail, APP_SpinBox_Video_TextureDetail};

}  // namespace

void JoinSettingsBoxes(Options_BaseGizmo& widget, WidgetType type) {
    const auto join = [&](WidgetType box, std::initializer_list<TypeRun> members) {
        if (IsAmong(type, members)) Options_SBGizmoScrollBox::AddGizmoItem(GetUniqueWidget(box), widget);
    };
    join(APP_Unique_ScrollBox_DifficultyGizmo, {drivingAids, difficultySliders});
    join(APP_Unique_ScrollBox_MP_Difficulty, {damageSliders});
    join(APP_Unique_ScrollBox_RulesGizmo,
         {APP_SpinBox_GameOpt_Opponents, APP_SpinBox_GameOpt_QRStartPos, APP_SpinBox_GameOpt_PrivateTestDay,
          APP_SpinBox_GameOpt_FuelUsage, APP_SpinBox_GameOpt_TireWear});
    join(APP_Unique_ScrollBox_AdvDisplay,
         {{APP_SpinBox_GameOpt_HUD, APP_SpinBox_GameOpt_PlayMovies},
          APP_SpinBox_GameOpt_KPH_or_MPH,
          {APP_SpinBox_GraphOpt_OpponentDetail, APP_SpinBox_GraphOpt_PlayerDetail},
          {APP_SpinBox_GraphOpt_Shadows, APP_SpinBox_GraphOpt_StartingView},
          APP_SpinBox_GraphOpt_TextureFilter,
          worldDetails});
}

void LeavePreset(WidgetType type) {
    const auto leave = [&](PFLong& preset, std::initializer_list<TypeRun> members) {
        if (IsAmong(type, members)) preset.SetClamped(custom);
    };
    if (type == APP_SpinBox_DrivingAid_AutoReverse) return;  // this setting belongs to the controller
    leave(playerFile->difficulty, {drivingAids, difficultySliders});
    leave(playerFile->basicRules, {APP_SpinBox_GameOpt_Opponents,
                                   {APP_SpinBox_GameOpt_FuelUsage, APP_SpinBox_GameOpt_MP_NumRaceSessions},
                                   APP_SpinBox_GameOpt_PrivateTestDay,
                                   APP_SpinBox_GameOpt_QRStartPos,
                                   {APP_SpinBox_MechFail_MechFailure, APP_Spinbox_MP_MechFail_MechFailure},
                                   APP_SpinBox_RaceCond_FlagRules});
    leave(playerFile->basicDisplay,
          {{App_SpinBox_GameOpt_MessageCenterDetail, APP_SpinBox_GameOpt_PlayMovies},
           {APP_SpinBox_GraphOpt_OpponentDetail, APP_SpinBox_GraphOpt_ShadowBlur},
           worldDetails});
}

using PresetKind = Options_PresetSpinBox::Kind;
const PresetKind Options_PresetSpinBox::rules{Preset::OfRules, [](PlayerFile& p) { p.ApplyBasicRules(); }};
const PresetKind Options_PresetSpinBox::difficulty{Preset::OfDifficulty,
                                                   [](PlayerFile& p) { p.ApplyDifficulty(); }};
const PresetKind Options_PresetSpinBox::display{Preset::OfDisplay,
                                                [](PlayerFile& p) { p.ApplyDisplayPreset(); }};

void Options_PresetSpinBox::Initialize() {
    Reconcile();
    Options_SpinBox::Initialize();
}

void Options_PresetSpinBox::UpdateInput() {
    Reconcile();
    RefreshCaption();
}

// Keys in the car, the command line and a text editor change the same settings, and what they chose stays.
// Only a new profile takes the values of its preset unasked.
void Options_PresetSpinBox::Reconcile() {
    const Preset preset = kind.describe(*playerFile, level);
    if (preset.Holds()) return;
    if (preset.IsUntouched())
        kind.apply(*playerFile);
    else
        level.SetClamped(custom);
}

void Options_PresetSpinBox::Step(bool up) {
    level.SetClamped(SpinRange{custom + 1, level.maximum}.Next(level, up));
    kind.apply(*playerFile);
    RefreshCaption();
}
