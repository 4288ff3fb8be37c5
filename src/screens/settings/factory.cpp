// The widgets of driving aids, display, sound, video and text inputs.
#include "game/settings/config.h"
#include "game/settings/mpfile.h"
#include "game/settings/plrfile.h"
#include "input/controller.h"
#include "screens/boundwidgets.h"
#include "screens/settings/displaysettings.h"
#include "screens/settings/pluginoptions.h"
#include "screens/settings/screenmode.h"
#include "screens/settings/soundsettings.h"
#include "screens/settings/textinputs.h"
#include "screens/widgetfactory.h"
#include "vehicledata/setup/garagesetup.h"

namespace {

using std::make_unique;
using Texts = std::initializer_list<std::string_view>;

// The counterpart of `wraps`, so that the rows below say in words what happens at the ends of a
// range.
constexpr bool stops = false;
// Lists that several rows share. An initializer list only points to its texts, and copying it into
// a row copies none of them; being at namespace scope, these last as long as the program. The
// position of a text is the value that is stored, so reordering a list changes what existing
// profiles mean.
const Texts offOn = {"Off", "On"}, offLowHigh = {"Off", "Low", "High"},
            details = {"Low", "Medium", "High", "Full"}, offToFull = {"Off", "Low", "Medium", "High", "Full"},
            failures = {"Off", "Normal", "Time Scaled"}, flagRules = {"None", "Black Only", "Full"};

// Spin boxes whose value is the position of the text that they show.
NewWidget CreatePlainSpinBox(WidgetType type) {
    // The table is made anew at each call because its rows refer to settings inside the present
    // profile, controller and multiplayer file; a static table would go on referring to the first
    // ones. All rows are built before the search, so `playerFile`, `controller` and `mpFile` must
    // point to objects whichever type is asked for.
    PlayerFile& profile = *playerFile;
    // A new row needs as many texts as the setting has values, in the order of the values. The
    // step is 1 unless the row gives another. Settings kept for each game mode have one widget
    // type a mode, and the row picks the mode's own copy.
    const struct {
        WidgetType type;
        PFLong& setting;
        bool wrap;
        Texts texts;
        int32_t step = 1;
    } rows[] = {
        {APP_SpinBox_DrivingAid_AntilockBrakes, profile.antilockBrakes, wraps, offLowHigh},
        {APP_SpinBox_DrivingAid_AutoClutch, profile.autoClutch, wraps, offOn},
        {APP_SpinBox_DrivingAid_AutoPit, profile.autopit, wraps, offOn},
        {APP_SpinBox_DrivingAid_AutoReverse, controller->autoReverse, wraps, offOn},
        {APP_SpinBox_DrivingAid_BrakingPoint, profile.brakeHelp, wraps, offLowHigh},
        {APP_SpinBox_DrivingAid_Invulnerability, profile.invulnerability, wraps, offOn},
        {APP_SpinBox_DrivingAid_OppositeLock, profile.oppositeLock, wraps, offOn},
        {APP_SpinBox_DrivingAid_SpinRecovery, profile.spinRecovery, wraps, offOn},
        {APP_SpinBox_DrivingAid_DrivingAssist, profile.stabilityControl, wraps, offLowHigh},
        {APP_SpinBox_DrivingAid_SteeringHelp, profile.steeringHelp, wraps, {"Off", "Low", "High", "Full"}},
        {APP_SpinBox_DrivingAid_ShiftMode, profile.shiftMode, wraps, {"Off", "Upshifts", "Downshifts", "On"}},
        {APP_SpinBox_DrivingAid_ThrottleControl,
         profile.throttleControl,
         wraps,
         {"Off", "Low", "Medium", "High"}},
        {APP_SpinBox_GameOpt_SpotterDetail, profile.spotterDetail, wraps, offToFull},
        {APP_SpinBox_GameOpt_SpotterLaptimes,
         profile.spotterLaptimes,
         wraps,
         {"Never", "Except For Race", "Always"}},
        {App_SpinBox_GameOpt_MessageCenterDetail,
         profile.messageCenterDetail,
         wraps,
         {"Off", "On", "On", "On"},
         3},
        {APP_SpinBox_GameOpt_PlayMovies, profile.playMovies, wraps, offOn},
        {APP_SpinBox_GameOpt_PrivateTestDay, profile.mode[grandPrixMode].privatePractice, wraps, offOn},
        {APP_SpinBox_GraphOpt_MovingSWheel, profile.steeringWheel, wraps, {"On", "Fixed", "Off", "No Arms"}},
        {APP_SpinBox_GraphOpt_OpponentDetail, profile.opponentDetail, stops, details},
        {APP_SpinBox_GraphOpt_PlayerDetail, profile.playerDetail, stops, details},
        {APP_SpinBox_GraphOpt_SpecialFX, profile.specialFX, stops, offToFull},
        {APP_SpinBox_Video_TrackDetail, profile.trackDetail, stops, details},
        {APP_SpinBox_Video_TextureDetail, profile.textureDetail, stops, details},
        {APP_SpinBox_MechFail_MechFailure, profile.mode[grandPrixMode].failureRate, wraps, failures},
        {APP_SpinBox_CH_MechFail_MechFailure, profile.mode[championshipMode].failureRate, wraps, failures},
        {APP_Spinbox_MP_MechFail_MechFailure, profile.mode[multiplayerMode].failureRate, wraps, failures},
        {APP_SpinBox_RaceCond_FlagRules, profile.mode[grandPrixMode].flagRules, stops, flagRules},
        {APP_SpinBox_RaceCond_CH_FlagRules, profile.mode[championshipMode].flagRules, stops, flagRules},
        {APP_SpinBox_RaceCond_MP_FlagRules, profile.mode[multiplayerMode].flagRules, stops, flagRules},
        {APP_SpinBox_Replay_ReplayFidelity,
         profile.replayBaseFidelity,
         stops,
         {"Minimum", "Low", "Medium", "High", "Full"}},
        {APP_SpinBox_Replay_RecordHotLaps, profile.recordHotlaps, stops, offOn},
        {APP_ToggleButton_Replay, profile.recordReplays, wraps, offOn},
        {APP_SpinBox_MultiGameEnumerationType, mpFile->multiplayerEnumType, wraps, {"LAN", "Internet"}},
        {APP_SpinBox_MultiGameSortType, mpFile->multiplayerSortType, wraps, {"ASCEND", "DESCEND"}},
    };
    // The range follows from the number of texts: `offLowHigh` has three and gives 0 to 2. The
    // message center has four texts and a step of 3, so the arrows go between 0 and 3, while a 1
    // or 2 from the profile still finds the text "On". The rows are const, but the settings stay
    // writable through their references.
    for (const auto& [rowType, setting, wrap, texts, step] : rows)
        if (rowType == type)
            return make_unique<Options_SBSpinBox>(
                type, setting.current, SpinRange{0, int32_t(texts.size()) - 1, wrap, step, step}, texts);
    // Null is no error here: it tells `CreateSettingsWidget` to ask the next maker.
    return nullptr;
}

// Makes the boxes for settings that are a bool and not a number. Like the table above, this one is
// built at each call and needs `playerFile` and `mpFile` to be set, even for a type that it does
// not have.
NewWidget CreateBoolSpinBox(WidgetType type) {
    PlayerFile& profile = *playerFile;
    // Rows without texts of their own show "No" and "Yes". The first text belongs to false, which
    // matters where it is not a plain refusal: a false `speedUnits` is "MPH", and a false
    // `uniqueVehicleCheck` means that copies of a vehicle are "Allowed".
    const struct {
        WidgetType type;
        bool& setting;
        std::string_view off = "No", on = "Yes";
    } rows[] = {
        {APP_SpinBox_GameOpt_KPH_or_MPH, profile.speedUnits.current, "MPH", "KPH"},
        {APP_SpinBox_GraphOpt_ShadowBlur, profile.shadowBlur.current, "Off", "On"},
        {APP_SpinBox_GameOpt_FixedSetups, profile.fixedSetups.current},
        {APP_SpinBox_GameOpt_FixedUpgrades, profile.fixedUpgrades.current},
        {APP_SpinBox_GameOpt_Sun_Occlusion, profile.sunOcclusion.current},
        {APP_SpinBox_GameOpt_Rain_Drops, profile.rainDrops.current},
        {APP_SpinBox_GameOpt_Gripline_System, profile.griplineSystem.current},
        {APP_SpinBox_GameOpt_Road_Reflections, profile.roadReflections.current},
        {APP_SpinBox_GameOpt_Environment_Reflections, profile.environmentReflections.current},
        {APP_SpinBox_GameOpt_Wind_And_Crowd_Motion, profile.windAndCrowdMotion.current},
        {APP_SpinBox_Garage_Symmetric, PlayerGarageSetup.symmetric},
        {APP_SpinBox_MultiFriendAnnounce, mpFile->buddyListAnnounce.current, "Show Offline", "Show Online"},
        {APP_SpinBox_MultiGameResults, mpFile->postResults.current},
        {APP_SpinBox_MultPlay_Allow_Vehicle_Copies, mpFile->uniqueVehicleCheck.current, "Allowed",
         "Disallowed"},
    };
    for (const auto& [rowType, setting, off, on] : rows)
        if (rowType == type) return make_unique<Options_BoolSpinBox>(type, setting, off, on);
    return nullptr;
}

// Three sliders are picked by their type, the seven volumes by their position in a table. Any
// other type gives null, so that the search goes on.
NewWidget CreateSlider(WidgetType type) {
    PlayerFile& profile = *playerFile;
    // The full slider stands for 0.2 here, so the percentage shown is a share of that and not of
    // 1.
    if (type == APP_Slider_GraphOpt_LookaheadAngle)
        return make_unique<Options_HPercentSlider>(profile.lookaheadAngle.current, 0, 0.2f);
    if (type == APP_Slider_GraphOpt_HeadPhysics)
        return make_unique<Options_HPercentSlider>(profile.headPhysics.current, 0, 1);
    // Takes no arguments, as the class binds itself to its setting and rounds it to its own steps.
    if (type == APP_Slider_GraphOpt_ExaggerateYaw) return make_unique<Options_ExaggerateYawSlider>();
    // Has to come before the table is indexed: a type outside this range would reach past its
    // ends.
    if (!IsBetween(type, APP_Slider_Sound_SpotterVolume, APP_Slider_Sound_SoundFXVolume)) return nullptr;
    // The order must be that of the widget types from the spotter's volume to that of the sound
    // effects, since only the position links the two. The second number is the value at the loud
    // end: 1 for a volume, 2 for a ratio, which can thus also raise a sound above its normal
    // level.
    const std::pair<PFFloat&, float> volumes[] = {
        {profile.spotterVolume, 1}, {profile.engineVolume, 1},      {profile.tireVolumeRatio, 2},
        {profile.musicVolume, 1},   {profile.playerVolumeRatio, 2}, {profile.otherVolumeRatio, 2},
        {profile.soundFXVolume, 1}};
    // The type right after `APP_Slider_Sound_SpotterVolume` gives position 1, which is the
    // engine's volume with 1 as its loudest.
    const auto& [volume, loudest] = volumes[type - APP_Slider_Sound_SpotterVolume];
    return make_unique<Options_VolumeSlider>(type, volume.current, loudest);
}

using VideoSpinBox = Options_SpinBoxConfigVideo;
// Turns the configured level into a position among "Auto", "Shader Level 2" and "Shader Level 3":
// 2 gives 1, 3 gives 2, and any other level counts as "Auto".
int32_t GetShaderChoice() { return config->ShaderLevel == 2 ? 1 : config->ShaderLevel == 3 ? 2 : 0; }

// For widgets with a class of their own or with arguments that are not a plain setting. The table
// is constant because it holds functions and no values: `config` is read only when a widget is
// made, so each new widget starts from the present configuration. `MakeGizmo` serves where the
// arguments are none or fixed.
constexpr WidgetMaker settingsWidgets[] = {
    {APP_SpinBox_GameOpt_BasicDisplay, MakeGizmo<Options_BasicDisplaySpinBox>},
    {APP_SpinBox_GameOpt_HUD, MakeGizmo<Options_HUDSpinBox>},
    {APP_SpinBox_GameOpt_PrivateQualifying,
     []() -> NewWidget {
         // Gets a pointer to the member instead of one mode's value, so no mode is fixed here,
         // unlike in the mode rows of `CreatePlainSpinBox`. The range of 0 to 2 is written out and
         // has to match the three texts.
         return make_unique<Options_ModeBoundSpinBox>(APP_SpinBox_GameOpt_PrivateQualifying,
                                                      &GameModeSettings::privateQualifying,
                                                      SpinRange{0, 2, wraps}, Texts{"Off", "On", "Default"});
     }},
    {APP_SpinBox_GameOpt_Units, MakeGizmo<Options_UnitsSpinBox>},
    {APP_SpinBox_GraphOpt_Rearveiw, MakeGizmo<Options_RearviewSpinBox>},
    {APP_SpinBox_GraphOpt_FOV, MakeGizmo<Options_FOVSpinBox>},
    {APP_SpinBox_GraphOpt_Shadows, MakeGizmo<Options_ShadowsSpinBox>},
    {APP_SpinBox_GraphOpt_StartingView, MakeGizmo<Options_StartingViewSpinBox>},
    {APP_SpinBox_GraphOpt_VisibleVehicles, MakeGizmo<Options_VisibleVehiclesSpinBox>},
    {APP_SpinBox_GraphOpt_TextureFilter, MakeGizmo<Options_TextureFilter>},
    {APP_SpinBox_GraphOpt_MinFramerate, MakeGizmo<Options_FramerateSpinBox>},
    {APP_SpinBox_HDR_Profile, MakeGizmo<Options_SpinBox>},  // it is bound to nothing
    {APP_SpinBox_Sound_Channels, MakeGizmo<Options_SoundChannelsSpinBox>},
    {APP_SpinBox_Sound_Speak_Config, MakeGizmo<Options_SpeakerConfigSpinBox>},
    {APP_SpinBox_Custom_Plugin, MakeGizmo<Options_CustomPluginSpinBox>},
    // --- video ---
    {APP_Unique_SpinBox_Config_Video_Driver, MakeGizmo<Options_SpinBoxConfigVideoDriver>},
    {APP_Unique_SpinBox_Config_Video_Resolution, MakeGizmo<Options_SpinBoxConfigVideoResolution>},
    {APP_Unique_SpinBox_Config_Video_Refresh, MakeGizmo<Options_SpinBoxConfigVideoRefresh>},
    {APP_Unique_SpinBox_Config_Video_FSAA, MakeGizmo<Options_SpinBoxConfigVideoFSAA>},
    {APP_Unique_SpinBox_Config_Video_Shader,
     []() -> NewWidget {
         // The number is a position among the texts, which is why the level goes through
         // `GetShaderChoice` first: passed as it is, level 2 would mean the third text.
         return make_unique<VideoSpinBox>(Texts{"Auto", "Shader Level 2", "Shader Level 3"},
                                          GetShaderChoice());
     }},
    {APP_Unique_SpinBox_Config_Video_HDR,
     []() -> NewWidget { return make_unique<VideoSpinBox>(offOn, config->UseHDRProcess); }},
    {APP_Unique_SpinBox_Config_Video_Sync,
     []() -> NewWidget {
         // `VSync` itself serves as the position, so the texts must keep the order of its values:
         // 0 "Off", 1 "Software", 2 "GPU", 3 "Video".
         return make_unique<VideoSpinBox>(Texts{"Off", "Software", "GPU", "Video"}, config->VSync);
     }},
    {APP_Unique_SpinBox_Config_Video_FXAA,
     []() -> NewWidget { return make_unique<VideoSpinBox>(offOn, config->UsePostFX); }},
    {APP_Unique_SpinBox_Config_Video_Bloom,
     []() -> NewWidget {
         return make_unique<Options_SpinBoxConfigVideoBloom>(offLowHigh, GetShaderChoice());
     }},
    {APP_Unique_CheckBox_Config_Video_WidescreenUI,
     []() -> NewWidget {
         // The check boxes take a truth value where the spin boxes take a position. `SubViews` is
         // therefore compared with zero further down, and any other number ticks its box.
         return make_unique<Options_CheckBoxConfigVideoWidescreenUI>(config->WidescreenUI);
     }},
    {APP_Unique_CheckBox_Config_Video_Windowed,
     []() -> NewWidget { return make_unique<Options_CheckBoxConfigVideo>(config->WindowedMode); }},
    {APP_Unique_CheckBox_Config_Video_VSync, MakeGizmo<Options_CheckBoxConfigVideo, false>},
    {APP_Unique_CheckBox_Config_Video_MultiView,
     []() -> NewWidget { return make_unique<Options_CheckBoxConfigVideoMultiView>(config->SubViews != 0); }},
    {APP_Unique_Button_Config_Apply_Changes, MakeGizmo<Options_ButtonConfigApplyChanges>}};

}  // namespace

// Asks one source after another, and the first that knows the type makes the widget. A type
// entered in two of them would get the widget of the earlier one without notice, so each belongs
// in one place only.
NewWidget CreateSettingsWidget(WidgetType type) {
    if (OptionsTextInput::IsTextInput(type)) return make_unique<OptionsTextInput>(type);
    // One class serves all types from the CPU's description to that of DirectX, and it is told
    // which one it is. A type added between these two in the enumeration would become such a text
    // as well.
    if (IsBetween(type, APP_Unique_Text_Config_CPU_Desc, APP_Unique_Text_Config_DirectX_Desc))
        return make_unique<Options_TextConfigDesc>(type);
    // A maker answers null for a type that is not its own. All three need the same signature, or
    // the list would have no common type to loop over.
    for (const auto create : {CreatePlainSpinBox, CreateBoolSpinBox, CreateSlider})
        if (NewWidget widget = create(type)) return widget;
    // Comes last, so a row in this table has no effect if one of the makers above already takes
    // its type.
    return MakeFromTable(settingsWidgets, type);
}
