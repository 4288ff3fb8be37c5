// The widgets of driving aids, display, sound, video and text inputs.
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "input/controller.h"
#include "screens/settings/displayspinboxes.h"
#include "screens/settings/pluginspinbox.h"
#include "screens/settings/sliders.h"
#include "screens/settings/textinputs.h"
#include "screens/settings/videoconfig.h"
#include "screens/widgetfactory.h"

namespace {

using std::make_unique;
using Texts = std::initializer_list<std::string_view>;

constexpr bool wraps = true, stops = false;
const Texts offOn = {"Off", "On"}, offLowHigh = {"Off", "Low", "High"},
            details = {"Low", "Medium", "High", "Full"}, offToFull = {"Off", "Low", "Medium", "High", "Full"},
            failures = {"Off", "Normal", "Time Scaled"}, flagRules = {"None", "Black Only", "Full"};

// Those whose value is the position of their text.
NewWidget CreatePlainSpinBox(WidgetType type) {
    PlayerFile& profile = *playerFile;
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
    };
    for (const auto& [rowType, setting, wrap, texts, step] : rows)
        if (rowType == type)
            return make_unique<Options_SBSpinBox>(
                type, setting.current, SpinRange{0, int32_t(texts.size()) - 1, wrap, step, step}, texts);
    return nullptr;
}

NewWidget CreateBoolSpinBox(WidgetType type) {
    PlayerFile& profile = *playerFile;
    if (type == APP_SpinBox_GameOpt_KPH_or_MPH)
        return make_unique<Options_BoolSpinBox>(type, profile.speedUnits, "MPH", "KPH");
    if (type == APP_SpinBox_GraphOpt_ShadowBlur)
        return make_unique<Options_BoolSpinBox>(type, profile.shadowBlur, "Off", "On");
    if (!IsBetween(type, APP_SpinBox_GameOpt_FixedSetups, APP_SpinBox_GameOpt_Wind_And_Crowd_Motion))
        return nullptr;
    PFBool* const settings[] = {&profile.fixedSetups,
                                &profile.fixedUpgrades,
                                &profile.sunOcclusion,
                                &profile.rainDrops,
                                &profile.griplineSystem,
                                &profile.roadReflections,
                                &profile.environmentReflections,
                                &profile.windAndCrowdMotion};
    return make_unique<Options_BoolSpinBox>(type, *settings[type - APP_SpinBox_GameOpt_FixedSetups]);
}

NewWidget CreateSpecialSpinBox(WidgetType type) {
    switch (type) {
        case APP_SpinBox_GameOpt_BasicDisplay:
            return make_unique<Options_BasicDisplaySpinBox>();
        case APP_SpinBox_GameOpt_HUD:
            return make_unique<Options_HUDSpinBox>();
        case APP_SpinBox_GameOpt_PrivateQualifying:
            return make_unique<Options_ModeBoundSpinBox>(type, &GameModeSettings::privateQualifying,
                                                         SpinRange{0, 2, wraps},
                                                         Texts{"Off", "On", "Default"});
        case APP_SpinBox_GameOpt_Units:
            return make_unique<Options_UnitsSpinBox>();
        case APP_SpinBox_GraphOpt_Rearveiw:
            return make_unique<Options_RearviewSpinBox>();
        case APP_SpinBox_GraphOpt_FOV:
            return make_unique<Options_FOVSpinBox>();
        case APP_SpinBox_GraphOpt_Shadows:
            return make_unique<Options_ShadowsSpinBox>();
        case APP_SpinBox_GraphOpt_StartingView:
            return make_unique<Options_StartingViewSpinBox>();
        case APP_SpinBox_GraphOpt_VisibleVehicles:
            return make_unique<Options_VisibleVehiclesSpinBox>();
        case APP_SpinBox_GraphOpt_TextureFilter:
            return make_unique<Options_TextureFilter>();
        case APP_SpinBox_GraphOpt_MinFramerate:
            return make_unique<Options_FramerateSpinBox>();
        case APP_SpinBox_HDR_Profile:  // it is bound to nothing
            return make_unique<Options_SpinBox>();
        case APP_SpinBox_Sound_Channels:
            return make_unique<Options_SoundChannelsSpinBox>();
        case APP_SpinBox_Sound_Speak_Config:
            return make_unique<Options_SpeakerConfigSpinBox>();
        case APP_SpinBox_Custom_Plugin:
            return make_unique<Options_CustomPluginSpinBox>();
        default:
            return nullptr;
    }
}

NewWidget CreateSlider(WidgetType type) {
    PlayerFile& profile = *playerFile;
    if (type == APP_Slider_GraphOpt_LookaheadAngle)
        return make_unique<Options_HPercentSlider>(profile.lookaheadAngle.current, 0, 0.2f);
    if (type == APP_Slider_GraphOpt_HeadPhysics)
        return make_unique<Options_HPercentSlider>(profile.headPhysics.current, 0, 1);
    if (type == APP_Slider_GraphOpt_ExaggerateYaw) return make_unique<Options_ExaggerateYawSlider>();
    if (!IsBetween(type, APP_Slider_Sound_SpotterVolume, APP_Slider_Sound_SoundFXVolume)) return nullptr;
    const std::pair<PFFloat&, float> volumes[] = {
        {profile.spotterVolume, 1}, {profile.engineVolume, 1},      {profile.tireVolumeRatio, 2},
        {profile.musicVolume, 1},   {profile.playerVolumeRatio, 2}, {profile.otherVolumeRatio, 2},
        {profile.soundFXVolume, 1}};
    const auto& [volume, loudest] = volumes[type - APP_Slider_Sound_SpotterVolume];
    return make_unique<Options_VolumeSlider>(type, volume.current, loudest);
}

NewWidget CreateVideoWidget(WidgetType type) {
    using Choice = Options_SpinBoxConfigVideo;
    const int32_t shaderChoice = config->ShaderLevel == 2 ? 1 : config->ShaderLevel == 3 ? 2 : 0;
    if (IsBetween(type, APP_Unique_Text_Config_CPU_Desc, APP_Unique_Text_Config_DirectX_Desc))
        return make_unique<Options_TextConfigDesc>(type);
    switch (type) {
        case APP_Unique_SpinBox_Config_Video_Driver:
            return make_unique<Options_SpinBoxConfigVideoDriver>();
        case APP_Unique_SpinBox_Config_Video_Resolution:
            return make_unique<Options_SpinBoxConfigVideoResolution>();
        case APP_Unique_SpinBox_Config_Video_Refresh:
            return make_unique<Options_SpinBoxConfigVideoRefresh>();
        case APP_Unique_SpinBox_Config_Video_FSAA:
            return make_unique<Options_SpinBoxConfigVideoFSAA>();
        case APP_Unique_SpinBox_Config_Video_Shader:
            return make_unique<Choice>(Texts{"Auto", "Shader Level 2", "Shader Level 3"}, shaderChoice);
        case APP_Unique_SpinBox_Config_Video_HDR:
            return make_unique<Choice>(offOn, config->UseHDRProcess);
        case APP_Unique_SpinBox_Config_Video_Sync:
            return make_unique<Choice>(Texts{"Off", "Software", "GPU", "Video"}, config->VSync);
        case APP_Unique_SpinBox_Config_Video_FXAA:
            return make_unique<Choice>(offOn, config->UsePostFX);
        case APP_Unique_SpinBox_Config_Video_Bloom:
            return make_unique<Options_SpinBoxConfigVideoBloom>(offLowHigh, shaderChoice);
        case APP_Unique_CheckBox_Config_Video_WidescreenUI:
            return make_unique<Options_CheckBoxConfigVideoWidescreenUI>(config->WidescreenUI);
        case APP_Unique_CheckBox_Config_Video_Windowed:
            return make_unique<Options_CheckBoxConfigVideo>(config->WindowedMode);
        case APP_Unique_CheckBox_Config_Video_VSync:
            return make_unique<Options_CheckBoxConfigVideo>(false);
        case APP_Unique_CheckBox_Config_Video_MultiView:
            return make_unique<Options_CheckBoxConfigVideoMultiView>(config->SubViews != 0);
        case APP_Unique_Button_Config_Apply_Changes:
            return make_unique<Options_ButtonConfigApplyChanges>();
        default:
            return nullptr;
    }
}

}  // namespace

NewWidget CreateSettingsWidget(WidgetType type) {
    if (OptionsTextInput::IsTextInput(type)) return make_unique<OptionsTextInput>(type);
    for (const auto create :
         {CreatePlainSpinBox, CreateBoolSpinBox, CreateSpecialSpinBox, CreateSlider, CreateVideoWidget})
        if (NewWidget widget = create(type)) return widget;
    return nullptr;
}
