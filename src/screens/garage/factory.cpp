// The widgets of the garage and its setups.
#include "game/settings/plrfile.h"
#include "screens/garage/filewidgets.h"
#include "screens/garage/geargraphs.h"
#include "screens/garage/notepad.h"
#include "screens/garage/setupfiles.h"
#include "screens/garage/setupwidgets.h"
#include "screens/widgetfactory.h"

namespace {

using std::make_unique;
constexpr int wheels = 4;

// The types follow the parameters, except that the fuel comes late and the spring rubbers have none.
std::optional<SetupParameter> FindParameter(WidgetType type) {
    constexpr int car = GarageSetup::anyWheel;
    if (type == APP_SpinBox_Garage_FuelLevel) return SetupParameter{car, GarageSetup::Fuel};
    if (IsBetween(type, APP_SpinBox_Garage_FrontTireCompound, APP_SpinBox_Garage_WeightWedge))
        return SetupParameter{
            car, GarageSetup::FrontTireCompound + int(type - APP_SpinBox_Garage_FrontTireCompound)};
    if (IsBetween(type, APP_SpinBox_Garage_FrontAntisway, APP_SpinBox_Garage_PitStopThree))
        return SetupParameter{car, GarageSetup::FrontAntiSway + int(type - APP_SpinBox_Garage_FrontAntisway)};
    if (!IsBetween(type, APP_SpinBox_Garage_FLCamber, APP_SpinBox_Garage_RRBrakePad)) return std::nullopt;
    const int number = type - APP_SpinBox_Garage_FLCamber, kind = number / wheels;
    return SetupParameter{number % wheels, kind < GarageSetup::SpringRubber ? kind : kind + 1};
}

NewWidget CreateReading(WidgetType type) {
    using Display = Options_GarageDataDisplay;
    constexpr int treadParts = 3;
    if (IsBetween(type, APP_TextValue_GarageFLTireTemps, APP_TextValue_GarageRRTireTemps))
        return make_unique<Display>(type - APP_TextValue_GarageFLTireTemps, Display::wholeTread);
    if (IsBetween(type, APP_TextValue_GarageFLTirePressure, APP_TextValue_GarageRRTirePressure))
        return make_unique<Display>(type - APP_TextValue_GarageFLTirePressure, Display::pressure);
    if (IsBetween(type, APP_TextValue_GarageFLTireTempsLeft, APP_TextValue_GarageRRTireTempsRight)) {
        const int number = type - APP_TextValue_GarageFLTireTempsLeft;
        return make_unique<Display>(number / treadParts, Display::Reading(number % treadParts));
    }
    if (!IsBetween(type, APP_TextValue_GarageAcceleration, APP_TextValue_GarageCorneringHeader))
        return nullptr;
    const auto number = size_t(type - APP_TextValue_GarageAcceleration);  // value and header take turns
    if (number % 2 == 0) return make_unique<Options_TextValueGarageStatsData>(number / 2);
    return make_unique<Options_TextValueGarageStatsHeader>(number / 2);
}

NewWidget CreateFileWidget(WidgetType type) {
    const auto button = [](SetupFileButton::Work work) { return make_unique<SetupFileButton>(work); };
    switch (type) {
        case APP_Unique_Selbox_GarageSettingsFolderList:
            return make_unique<Options_GarageSettingsFolderList>();
        case APP_Unique_Selbox_GarageSettingsFolderContentDisplay:
            return make_unique<Options_GarageSettingsFileList>();
        case TextInput_Garage_SaveFile:
            return make_unique<OptionsGarageSaveFileTextInput>();
        case APP_ToggleRelevantSetups:
            return make_unique<Options_SettingToggle>(playerFile->relevantSetupsOnly.current);
        case APP_Button_Garage_LoadFactoryDefaults:
            return make_unique<Options_ButtonGarageLoadDefault>();
        case APP_Button_Garage_SaveSetup:
            return make_unique<Options_ButtonGarageSaveSetup>();
        case APP_Button_Garage_SaveSetupConfirmation:
            return make_unique<Options_ButtonGarageSaveSetupConfirm>();
        case APP_Button_Garage_LoadSetup:
            return button({LoadPlayerSetup, LoadPlayerSetup, true});
        case APP_Button_Garage_LoadComparisonSetup:
            return button({LoadComparisonSetup, LoadComparisonSetup, true});
        case APP_Button_Garage_ToDeleteSetup:
            return button({.onDrop = DeleteSetupFile});
        case APP_Button_Garage_DeleteSetup:
            return button({.onClick = DeleteSetupFile});
        case APP_Button_Garage_SetSetupAsDefault:
            return button({MakeSetupFileDefault, MakeSetupFileDefault});
        default:
            return nullptr;
    }
}

}  // namespace

NewWidget CreateGarageWidget(WidgetType type) {
    if (const auto parameter = FindParameter(type)) return make_unique<Options_GarageSpinBox>(*parameter);
    if (IsBetween(type, APP_Slider_Garage_BasicDownForce, APP_Slider_Garage_BasicGearing))
        return make_unique<Options_SBBasicGarageSlider>(
            GarageSetup::Slider(type - APP_Slider_Garage_BasicDownForce));
    if (NewWidget reading = CreateReading(type)) return reading;
    switch (type) {
        case APP_SpinBox_Garage_Symmetric:
            return make_unique<Options_SymmetricGarageSpinBox>();
        case APP_CheckBox_Garage_Symmetric:
            return make_unique<Options_SymmetricGarageCheckBox>();
        case APP_TextValue_FavoriteGarageSetup:
            return make_unique<Options_TextValueDefaultGarageSetup>();
        case APP_TextValue_CurrentVehicleSetup:
            return make_unique<Options_TextValueCurrentVehicleSetup>();
        case APP_Button_OnlySetupPhase:
            return make_unique<Options_OnlySetupPhaseButton>();
        case APP_Button_Garage_NavigateToMonitor:
            return make_unique<Options_ButtonGarageNavigateBackToMonitor>();
        case APP_Button_Garage_DataAcquisitionToggle:
            return make_unique<Options_ButtonGarageTelemetry>();
        case APP_Unique_Garage_Notepad:
            return make_unique<Options_GarageNotepad>();
        case APP_Picture_GarageGraph:
            return make_unique<Options_PictureGarageGraph>();
        case APP_Picture_GearRatios:
            return make_unique<Options_PictureGarageGearRatios>();
        default:
            return CreateFileWidget(type);
    }
}
